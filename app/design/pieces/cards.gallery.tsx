import { useState } from 'react'
import { pair } from '../../l10n/l10n.ts'
import { Example, type GallerySection } from '../gallery/gallery_section.tsx'
import {
  ElevatedSurfaceCard,
  FloatingPanelCard,
  GroupedRowsCard,
  OutlinedInfoBox,
  ShadowCard,
} from './cards.tsx'
import { HairlineDivider, InsetDividerLine } from './dividers.tsx'
import { TopProgressiveBlur, VerticalFade } from './edge_fades.tsx'
import { FeedbackTextField } from './FeedbackTextField.tsx'
import { MarkdownCodeBlock } from './MarkdownCodeBlock.tsx'
import { MessageSurface } from './MessageSurface.tsx'
import { PdfErrorView } from './PdfErrorView.tsx'
import { TabStripSlot } from './TabStripSlot.tsx'
import { TabWebViewFrame } from './TabWebViewFrame.tsx'

const wide = { width: '100%' }
const room = { padding: 16 }

function Cards() {
  const [title, setTitle] = useState('')
  return (
    <>
      <Example title="GroupedRowsCard, InsetDividerLine, HairlineDivider" stacked>
        <GroupedRowsCard style={wide}>
          <div style={room}>{pair('第一行', 'First row')}</div>
          <InsetDividerLine startInset={16} />
          <div style={room}>{pair('第二行', 'Second row')}</div>
          <HairlineDivider />
          <div style={room}>{pair('第三行', 'Third row')}</div>
        </GroupedRowsCard>
      </Example>
      <Example title="ElevatedSurfaceCard, OutlinedInfoBox, FloatingPanelCard, ShadowCard" stacked>
        <ElevatedSurfaceCard style={{ ...wide, ...room }}>
          {pair('隐私报告', 'Privacy report')}
        </ElevatedSurfaceCard>
        <OutlinedInfoBox cornerRadius={15} style={{ ...wide, ...room }}>
          {pair('正在安装 2 个扩展', 'Installing 2 extensions')}
        </OutlinedInfoBox>
        <FloatingPanelCard style={{ ...wide, ...room }}>{pair('搜索建议', 'Suggestions')}</FloatingPanelCard>
        <ShadowCard style={{ width: 160, height: 100, background: 'var(--accent-gradient)' }} />
      </Example>
      <Example title="MarkdownCodeBlock, FeedbackTextField" stacked>
        <div style={wide}>
          <MarkdownCodeBlock
            code={'const answer = 42\nconsole.log(answer) // and a comment that goes on and on\n\n'}
          />
        </div>
        <FeedbackTextField
          value={title}
          onChanged={setTitle}
          placeholder={pair('标题', 'Title')}
          maxLength={120}
          maxLines={1}
        />
        <FeedbackTextField
          value=""
          onChanged={() => {}}
          placeholder={pair('请描述问题', 'Describe the problem')}
          maxLength={2000}
          minLines={3}
          maxLines={8}
        />
      </Example>
      <Example title="VerticalFade, TopProgressiveBlur">
        <ShadowCard
          style={{ position: 'relative', width: 260, height: 170, background: 'var(--base-surface)' }}
        >
          <p style={{ margin: 12 }}>{pair('文字在边缘淡出。', 'Text fades out at the edges. ').repeat(12)}</p>
          <VerticalFade colour="var(--base-surface)" height={64} />
          <TopProgressiveBlur height={48} />
        </ShadowCard>
      </Example>
      <Example title="MessageSurface, PdfErrorView, TabStripSlot, TabWebViewFrame" stacked>
        <div style={{ ...wide, height: 120 }}>
          <MessageSurface
            title={pair('暂无内容', 'No Open Tabs')}
            message={pair('还没有打开网页，请新建标签页。', 'No pages are open. Create a new tab.')}
          />
        </div>
        <div style={wide}>
          <PdfErrorView message={pair('无法打开此文档。', 'This document cannot be opened.')} />
        </div>
        <div style={{ display: 'flex', height: 36 }}>
          {['A', 'B', 'C'].map((tab, at) => (
            <TabStripSlot key={tab} width={90} stripMeasure={270} hasDivider={at < 2} isLast={at === 2}>
              <div style={{ padding: 8 }}>{tab}</div>
            </TabStripSlot>
          ))}
        </div>
        <div style={{ ...wide, height: 80 }}>
          <TabWebViewFrame topStripColour="#607da6" bottomStripColour="#607da6" insetTop insetSides>
            <MessageSurface title="vexlan.example" message={pair('标签页的网页', 'The page of a tab')} />
          </TabWebViewFrame>
        </div>
      </Example>
    </>
  )
}

export const cardsSection: GallerySection = { name: 'cards', title: 'Cards and messages', Content: Cards }
