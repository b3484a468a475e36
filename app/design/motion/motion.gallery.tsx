import { BookOpen, MoveHorizontal, MoveUp } from 'lucide-react'
import { type CSSProperties, type ReactNode, useRef, useState } from 'react'
import { pair } from '../../l10n/l10n.ts'
import { GlassActionButton } from '../buttons/GlassActionButton.tsx'
import { Example, type GallerySection } from '../gallery/gallery_section.tsx'
import { openOverlay } from '../overlays/overlay_stack.ts'
import { CoverImageLayer } from '../pictures/CoverImageLayer.tsx'
import { NotebookPreviewMask } from '../pictures/NotebookPreviewMask.tsx'
import { PreparedImageView } from '../pictures/PreparedImageView.tsx'
import { SizedImageView } from '../pictures/SizedImageView.tsx'
import { GlassDecoratedBox } from '../surface/GlassDecoratedBox.tsx'
import { AnchoredSuggestionCard } from './components/AnchoredSuggestionCard.tsx'
import { BlurInEntrance } from './components/BlurInEntrance.tsx'
import { FadeVisibility } from './components/FadeVisibility.tsx'
import { FadingLoadingStrip } from './components/FadingLoadingStrip.tsx'
import { FeatureGuideCallout } from './components/FeatureGuideCallout.tsx'
import { FlagReveal } from './components/FlagReveal.tsx'
import { GestureArrow } from './components/GestureArrow.tsx'
import { KeyedAnimatedList } from './components/KeyedAnimatedList.tsx'
import { PanelSlideIn } from './components/PanelSlideIn.tsx'
import { RevealOnExpand, SlideReveal } from './components/RevealOnExpand.tsx'
import { SectionChevron } from './components/SectionChevron.tsx'
import { SliverReveal } from './components/SliverReveal.tsx'
import { StaggeredEntrance } from './components/StaggeredEntrance.tsx'

const rowStyle: CSSProperties = { padding: '12px 16px', borderBottom: '1px solid var(--subtle-line)' }
const boxStyle: CSSProperties = { background: 'var(--base-surface)', borderRadius: 14 }

function Tile({ children }: { readonly children: ReactNode }) {
  return <div style={{ ...boxStyle, padding: '12px 16px' }}>{children}</div>
}

function Turn({ name, label, onTurn }: { name: string; label?: string; onTurn: () => void }) {
  return (
    <GlassActionButton
      data-testid={`turn-${name}`}
      label={label ?? pair('切换', 'Toggle')}
      height={36}
      cornerRadius={18}
      onPressed={onTurn}
      style={{ justifySelf: 'start' }}
    />
  )
}

const shelves = ['abcd', 'abxcd', 'dbca', 'uvwxyz', '']

function Lists() {
  const [shelf, setShelf] = useState(0)
  const [items, setItems] = useState([...'abcd'])
  const next = () => {
    const following = (shelf + 1) % shelves.length
    setShelf(following)
    setItems([...(shelves[following] as string)])
  }
  return (
    <Example title="KeyedAnimatedList" stacked>
      <Turn name="list" label={pair('下一份列表', 'Next list')} onTurn={next} />
      <KeyedAnimatedList
        data-testid="list"
        items={items}
        keyOf={(item) => item}
        header={<strong key={items.length}>{pair(`${items.length} 项`, `${items.length} items`)}</strong>}
        emptyText={pair('没有找到相关课程', 'No matching courses')}
        emptyHeight={220}
      >
        {(item) => <div style={rowStyle}>{item.toUpperCase().repeat(6)}</div>}
      </KeyedAnimatedList>
    </Example>
  )
}

function Reveals() {
  const [isOn, setIsOn] = useState(true)
  const rows = pair('第一行 第二行 第三行', 'First Second Third').split(' ')
  return (
    <Example title="SliverReveal, RevealOnExpand, FlagReveal, FadeVisibility, FadingLoadingStrip" stacked>
      <Turn name="reveals" onTurn={() => setIsOn(!isOn)} />
      <div style={{ width: 300 }}>
        <FadingLoadingStrip visible={isOn} />
      </div>
      <div style={{ ...boxStyle, width: 300 }}>
        <div style={{ ...rowStyle, display: 'flex', justifyContent: 'space-between', alignItems: 'center' }}>
          {pair('其他设备', 'Other devices')} <SectionChevron expanded={isOn} />
        </div>
        <SliverReveal isOpen={isOn}>
          {rows.map((row) => (
            <div key={row} style={rowStyle}>
              {row}
            </div>
          ))}
        </SliverReveal>
        <div style={rowStyle}>{pair('下面的行', 'The row below')}</div>
      </div>
      <RevealOnExpand isOpen={isOn}>
        <Tile>{pair('展开的步骤', 'A step that unfolds')}</Tile>
      </RevealOnExpand>
      <FlagReveal visible={isOn}>
        <Tile>{pair('只在需要时出现的说明。', 'A note that shows only when it is needed.')}</Tile>
      </FlagReveal>
      <FadeVisibility visible={isOn}>
        <GlassDecoratedBox
          fillColour="var(--base-surface)"
          cornerRadius={14}
          style={{ padding: '12px 16px', height: 48 }}
        >
          {pair('淡入淡出', 'Fades in and out')}
        </GlassDecoratedBox>
      </FadeVisibility>
    </Example>
  )
}

function Entrances() {
  const [round, setRound] = useState(0)
  return (
    <Example title="StaggeredEntrance, BlurInEntrance, SlideReveal, PanelSlideIn" stacked>
      <Turn name="entrances" label={pair('重播', 'Again')} onTurn={() => setRound(round + 1)} />
      <div key={round} style={{ display: 'grid', gap: 8 }}>
        <StaggeredEntrance
          spec={{ itemDurationMs: 220, staggerMs: 45, offset: 12, initialDelayMs: 80 }}
          style={{ display: 'grid', gap: 8 }}
        >
          <Tile>1</Tile>
          <Tile>2</Tile>
          <Tile>3</Tile>
        </StaggeredEntrance>
        {[0, 1, 2].map((place) => (
          <BlurInEntrance key={place} delayMs={place * 45}>
            <Tile>{pair('由模糊到清晰', 'Comes into focus')}</Tile>
          </BlurInEntrance>
        ))}
        <SlideReveal plays>
          <Tile>{pair('升入列表', 'Rises into a list')}</Tile>
        </SlideReveal>
        <PanelSlideIn distance={24}>
          <Tile>{pair('滑入', 'Slides in')}</Tile>
        </PanelSlideIn>
      </div>
    </Example>
  )
}

function Guides() {
  const target = useRef<HTMLDivElement>(null)
  const showCallout = (placement: 'above' | 'below', isIllustrated: boolean) => {
    void openOverlay({
      presentation: 'fullScreen',
      barrierColour: 'transparent',
      render: (modal) => (
        <FeatureGuideCallout
          target={target}
          placement={placement}
          title={pair('用手势浏览', 'Browse with gestures')}
          body={pair(
            '在下方地址栏左右滑动，可以切换相邻标签页。',
            'Swipe left or right on the address bar to switch between nearby tabs.',
          )}
          icons={[MoveHorizontal, MoveUp]}
          illustration={isIllustrated && <GestureArrow direction="up" />}
          onDismissed={() => modal.close()}
        />
      ),
    })
  }
  return (
    <Example title="FeatureGuideCallout, GestureArrow">
      <div ref={target}>
        <Tile>{pair('目标', 'Target')}</Tile>
      </div>
      <Turn name="callout-below" label={pair('下方', 'Below')} onTurn={() => showCallout('below', false)} />
      <Turn name="callout-above" label={pair('上方', 'Above')} onTurn={() => showCallout('above', true)} />
      <GestureArrow direction="up" />
      <GestureArrow direction="right" />
    </Example>
  )
}

function SuggestionCard() {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <Example title="AnchoredSuggestionCard" stacked>
      <div style={{ position: 'relative', height: 260 }}>
        <Turn name="card" onTurn={() => setIsOpen(!isOpen)} />
        <div style={{ width: 180, margin: '12px 0 0 90px' }}>
          <AnchoredSuggestionCard
            isOpen={isOpen}
            fieldHeight={34}
            openWidth={340}
            maxHeight={200}
            header={<div style={{ padding: '6px 16px', flex: 'none' }}>vexlan.example</div>}
          >
            {[...'abcdef'].map((row) => (
              <div key={row} style={rowStyle}>
                {row.repeat(12)}
              </div>
            ))}
          </AnchoredSuggestionCard>
        </div>
      </div>
    </Example>
  )
}

const drawing = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="200" height="300"><rect width="200" height="300" fill="#7e93b8"/><circle cx="100" cy="60" r="50" fill="#f4e7d8"/></svg>',
)}`

function Pictures() {
  const frame: CSSProperties = {
    position: 'relative',
    width: 130,
    height: 90,
    borderRadius: 12,
    overflow: 'clip',
  }
  const views = [drawing, 'data:image/png,broken']
  return (
    <Example title="CoverImageLayer, NotebookPreviewMask, SizedImageView, PreparedImageView">
      <div style={frame}>
        <CoverImageLayer image={drawing} withOverlay />
      </div>
      <div style={frame}>
        <CoverImageLayer image={drawing} sourceRect={{ x: 50, y: 10, width: 100, height: 100 }} />
        <NotebookPreviewMask />
      </div>
      {views.map((source) => (
        <SizedImageView key={source} source={source} loading="…" fallback={<BookOpen size={40} />}>
          {(picture) => <div style={{ ...frame, ...picture }} />}
        </SizedImageView>
      ))}
      <PreparedImageView source={drawing} alt={pair('示例', 'Sample')} style={frame} />
    </Example>
  )
}

function Motion() {
  return (
    <>
      <Lists />
      <Reveals />
      <Entrances />
      <Guides />
      <SuggestionCard />
      <Pictures />
    </>
  )
}

export const motionSection: GallerySection = {
  name: 'motion',
  title: 'Motion',
  Content: Motion,
  openers: ['turn-callout-below', 'turn-callout-above', 'turn-card'],
}
