import {
  BookOpen,
  ChevronDown,
  ChevronUp,
  Compass,
  Ellipsis,
  Globe,
  Plus,
  RefreshCw,
  Sparkles,
  Sun,
  Zap,
} from 'lucide-react'
import { useState } from 'react'
import { pair } from '../../l10n/l10n.ts'
import { Example, type GallerySection } from '../gallery/gallery_section.tsx'
import { AccountAvatar } from './AccountAvatar.tsx'
import { CountBadge } from './CountBadge.tsx'
import { GlassBarItemView } from './GlassBarItemView.tsx'
import { GlassPillGroup } from './GlassPillGroup.tsx'
import { GlassSegmentBar } from './GlassSegmentBar.tsx'
import { type ChipTone, GlassToneChip } from './GlassToneChip.tsx'
import { GradientIcon } from './GradientIcon.tsx'
import { IconTile } from './IconTile.tsx'
import { LetterAvatar } from './LetterAvatar.tsx'
import { SegmentedUsageBar } from './SegmentedUsageBar.tsx'
import { Spinner } from './Spinner.tsx'
import { TagChipWrap } from './TagChipWrap.tsx'
import { ValueSlider } from './ValueSlider.tsx'
import { WindowBarIndicator } from './WindowBarIndicator.tsx'

const act = () => {}

function Chips() {
  const [selected, setSelected] = useState(true)
  const tones: readonly ChipTone[] = ['neutral', 'success', 'warning', 'danger']
  return (
    <Example title="GlassToneChip">
      <GlassToneChip
        label={pair('已启用', 'Enabled')}
        selected={selected}
        onTap={() => setSelected(!selected)}
      />
      <GlassToneChip label={pair('全部', 'All')} onTap={act} />
      <GlassToneChip label={pair('快速', 'Quick')} icon={Zap} onTap={act} tone="warning" />
      {tones.map((tone) => (
        <GlassToneChip key={tone} label={tone} tone={tone} selected />
      ))}
    </Example>
  )
}

function Bars() {
  const [index, setIndex] = useState(0)
  const items = [
    { label: pair('今日', 'Today'), icon: Sun, badgeCount: 7 },
    { label: pair('书架', 'Shelf'), icon: BookOpen },
    { label: pair('广场', 'Square'), icon: Compass, badgeCount: 120 },
  ]
  return (
    <>
      <Example title="GlassSegmentBar, GlassPillGroup">
        <GlassSegmentBar
          items={[
            { key: 'previous', icon: ChevronUp, label: pair('上一个', 'Previous'), onTap: act },
            { key: 'next', icon: ChevronDown, label: pair('下一个', 'Next') },
          ]}
        />
        <GlassPillGroup
          actions={[
            { label: pair('检查更新', 'Check for updates'), icon: RefreshCw, onTap: act },
            { label: pair('新建', 'New'), icon: Plus, onTap: act },
            { label: pair('更多', 'More'), icon: Ellipsis },
          ]}
        />
      </Example>
      <Example title="GlassBarItemView, CountBadge, WindowBarIndicator, Spinner" stacked>
        <div style={{ position: 'relative', display: 'flex', width: '100%', maxWidth: 390, height: 52 }}>
          {items.map((item, at) => (
            <GlassBarItemView
              key={item.label}
              item={item}
              selection={at === index ? 1 : 0}
              onTap={() => setIndex(at)}
            />
          ))}
        </div>
        <div style={{ position: 'relative', width: 200, height: 40 }}>
          <WindowBarIndicator rect={{ left: 0, width: 90, height: 34 }} />
        </div>
        <div style={{ display: 'flex', gap: 8 }}>
          {[1, 24, 99, 100].map((count) => (
            <CountBadge key={count} count={count} />
          ))}
          <Spinner />
        </div>
      </Example>
    </>
  )
}

const usage = () => [
  { label: pair('对话记录', 'Conversations'), bytes: 812_000_000 },
  { label: pair('聊天图片', 'Chat images'), bytes: 420_000_000 },
  { label: pair('收藏夹', 'Bookmarks'), bytes: 0 },
  { label: pair('浏览历史', 'Browsing history'), bytes: 96_000_000 },
]

function Pieces() {
  const [minutes, setMinutes] = useState(25)
  return (
    <>
      <Chips />
      <Bars />
      <Example title="ValueSlider" stacked>
        <ValueSlider
          value={minutes}
          onChanged={setMinutes}
          min={10}
          max={120}
          divisions={22}
          semanticLabel={pair('每日学习时间', 'Daily study time')}
        />
        <ValueSlider value={0.3} onChanged={act} isDisabled semanticLabel={pair('不可用', 'Disabled')} />
      </Example>
      <Example title="SegmentedUsageBar" stacked>
        <div style={{ display: 'grid', gap: 24, width: '100%', maxWidth: 460 }}>
          <SegmentedUsageBar items={usage()} showTotal showLegend />
          <SegmentedUsageBar items={usage()} showLegend compact capacity={5e9} />
        </div>
      </Example>
      <Example title="AccountAvatar, LetterAvatar, IconTile, GradientIcon">
        <AccountAvatar />
        <LetterAvatar letters="V" size={48} />
        <LetterAvatar letters="学" size={40} colour="#607da6" />
        <LetterAvatar letters="A" size={24} />
        <IconTile icon={Globe} size={40} />
        <GradientIcon icon={Sparkles} size={28} />
      </Example>
      <Example title="TagChipWrap">
        <TagChipWrap
          items={[
            { label: pair('导数', 'Derivative') },
            { label: pair('极限', 'Limit') },
            { label: pair('连续函数', 'Continuous function') },
          ]}
        />
      </Example>
    </>
  )
}

export const piecesSection: GallerySection = { name: 'pieces', title: 'Small pieces', Content: Pieces }
