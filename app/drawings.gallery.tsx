import type { CSSProperties, ReactNode } from 'react'
import { ProviderSymbol } from './account/external/ProviderSymbol.tsx'
import { BookmarksPicture } from './account/page/BookmarksPicture.tsx'
import { GuestAvatar } from './account/page/GuestAvatar.tsx'
import { NotebookPicture } from './account/page/NotebookPicture.tsx'
import { RecentBookmarkCard } from './browser/bookmarks/manager/RecentBookmarkCard.tsx'
import { HangingPaper } from './browser/load_error/HangingPaper.tsx'
import { LoadProgress } from './browser/omnibox/PageLoadProgressBar.tsx'
import { ReadingProgress } from './browser/reader/pdf/ReadingProgress.tsx'
import { CheckRow } from './design/controls/CheckRow.tsx'
import { Example, type GallerySection } from './design/gallery/gallery_section.tsx'
import { CalloutBubble } from './design/motion/components/CalloutBubble.tsx'
import { DashedOutline } from './design/pieces/DashedOutline.tsx'
import { ShimmerProgressBar } from './design/pieces/ShimmerProgressBar.tsx'
import { TimelineConnector } from './design/pieces/TimelineConnector.tsx'
import { AmbientGlow } from './design/surface/AmbientGlow.tsx'
import { StoreTile } from './extensions/manager/StoreTile.tsx'
import { pair } from './l10n/l10n.ts'
import { DailyMinutesBadge } from './learning/home/today/DailyMinutesBadge.tsx'
import { BookCover } from './learning/kit/covers/BookCover.tsx'
import { coverPalette } from './learning/kit/covers/cover_styles.ts'
import { LearningCardBackdrop } from './learning/kit/LearningCardBackdrop.tsx'
import { readSurface } from './learning/lessons/surfaces/read_surface.ts'
import { SurfaceView } from './learning/lessons/surfaces/SurfaceView.tsx'
import { FrameChart } from './telemetry/performance/FrameChart.tsx'

const act = () => {}

function Box({ children, ...style }: CSSProperties & { readonly children: ReactNode }) {
  return <div style={{ position: 'relative', isolation: 'isolate', ...style }}>{children}</div>
}

const pages = ['a', 'b', 'c', 'd'].map((letter) => ({
  id: letter,
  title: `Page ${letter}`,
  url: `https://vexlan.example/${letter}`,
  createdAt: 0,
}))

/** One slow frame among quick ones. */
const frames = Array.from({ length: 60 }, (_, at) => {
  const buildMs = at === 40 ? 24 : 4 + 3 * Math.sin(at / 3)
  const rasterMs = 6 + 4 * Math.cos(at / 5)
  const vsyncOverheadMs = at % 7
  return { startMs: at * 17, intervalMs: Math.max(17, buildMs + 6), buildMs, rasterMs, vsyncOverheadMs }
})

const stage = readSurface({
  type: 'DiagramStage',
  layout: 'hub_spoke',
  nodes: ['Core', 'North', 'East', 'South', 'West'].map((label) => ({
    id: label,
    label,
    select_value: label,
  })),
})

const disciplines = [
  '金融学',
  '法学',
  '临床医学',
  '计算机科学',
  '数学与概率',
  '认知神经科学',
  'History',
  'Botany',
]

function Drawings() {
  return (
    <>
      <Example title="GuestAvatar, NotebookPicture, BookmarksPicture, ProviderSymbol">
        <GuestAvatar />
        <NotebookPicture />
        <BookmarksPicture />
        {['apple', 'huawei', 'wechat'].map((key) => (
          <ProviderSymbol key={key} providerKey={key} size={24} />
        ))}
      </Example>
      <Example title="DashedOutline, CheckRow, CalloutBubble">
        <Box width={200} padding="20px 24px">
          <DashedOutline />
          {pair('还有空位', 'Room for more')}
        </Box>
        <Box width={200}>
          <CheckRow label={pair('已选', 'Chosen')} selected onTap={act} />
        </Box>
        {(['above', 'below'] as const).map((placement) => (
          <Box key={placement} width={260} padding="20px 0">
            <CalloutBubble
              title={pair('快速提问', 'Quick question')}
              body={pair('在这里提问。', 'Ask here.')}
              placement={placement}
              arrowLeft="50%"
              onClose={act}
            />
          </Box>
        ))}
      </Example>
      <Example title="WaveBanner: RecentBookmarkCard, StoreTile" stacked>
        <Box width="100%">
          <RecentBookmarkCard bookmarks={pages} onOpenUrl={act} />
        </Box>
        <Box width="100%" display="grid" gridTemplateColumns="1fr 1fr 1fr" gap={12}>
          {(['chrome', 'edge', 'firefox'] as const).map((store) => (
            <StoreTile key={store} store={store} subtitle={pair('打开商店', 'Open the store')} />
          ))}
        </Box>
      </Example>
      <Example title="TimelineConnector">
        <Box paddingLeft={28}>
          <Box height={50} width={160}>
            <TimelineConnector isFirst />
          </Box>
          {[90, 60].map((height) => (
            <Box key={height} height={height}>
              <TimelineConnector isLast={height === 60} />
            </Box>
          ))}
        </Box>
      </Example>
      <Example title="AmbientGlow, LoadProgress, ShimmerProgressBar, ReadingProgress" stacked>
        <Box
          {...{ '--glow': 1, '--glow-x': '120px', '--glow-y': '24px' }}
          width={340}
          height={48}
          borderRadius={24}
          background="var(--control-fill)"
        >
          <AmbientGlow />
          <LoadProgress progress={60} />
        </Box>
        {[0.25, 0.5, 1].map((progress) => (
          <Box key={progress} width={340}>
            <ShimmerProgressBar progress={progress} isRunning={progress < 1} />
          </Box>
        ))}
        {[0.1, 0.6, 1].map((fraction) => (
          <Box key={fraction} width={340}>
            <ReadingProgress fraction={fraction} />
          </Box>
        ))}
      </Example>
      <Example title="FrameChart" stacked>
        <Box width={360} maxWidth="100%" padding={12} borderRadius={16} background="rgb(0 0 0 / 60%)">
          <FrameChart samples={frames} refreshRateHz={60} />
        </Box>
      </Example>
      <Example title="DailyMinutesBadge">
        {[10, 25, 45].map((minutes) => (
          <DailyMinutesBadge key={minutes} label={pair('今日', 'Today')} minutes={minutes} onTap={act} />
        ))}
      </Example>
      <Example title="BookCover">
        {disciplines.flatMap((discipline, at) =>
          [1, 2].map((edition) => (
            <BookCover
              key={`${discipline} ${edition}`}
              coverKey={`gallery-${at}-${edition}`}
              title={pair('像山一样思考', 'Thinking Like a Mountain')}
              subtitle={pair('某人', 'Somebody')}
              {...{ discipline, edition }}
              width={170}
              height={240}
              radius={6}
            />
          )),
        )}
        {[42, 68, 110].map((width) => (
          <BookCover
            key={width}
            coverKey={`gallery-${width}`}
            title={pair('概率论', 'Probability')}
            discipline="MATH"
            width={width}
            height={width * 1.4}
            radius={5}
          />
        ))}
      </Example>
      <Example title="LearningCardBackdrop">
        {coverPalette.slice(0, 6).map((colour) => (
          <Box key={colour} width={165} height={200} borderRadius={22}>
            <LearningCardBackdrop accent={colour} />
          </Box>
        ))}
      </Example>
      <Example title="DiagramStage" stacked>
        <Box width="100%" maxWidth={560}>
          {stage && <SurfaceView surface={stage} values={stage.values} onChanged={act} />}
        </Box>
      </Example>
      <Example title="HangingPaper" stacked>
        <Box width={380} maxWidth="100%" height={560}>
          <HangingPaper
            content={{
              title: pair('无法打开网页', 'The page did not open'),
              message: pair('没有网络。', 'There is no network.'),
              hints: [],
              details: [],
            }}
            onNoGraphics={act}
          />
        </Box>
      </Example>
    </>
  )
}

export const drawingsSection: GallerySection = { name: 'drawings', title: 'Drawings', Content: Drawings }
