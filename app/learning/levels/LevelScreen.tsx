import { useAtomValue, useSetAtom } from 'jotai'
import { ChevronLeft } from 'lucide-react'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import type { LearningPathUnit } from '../../../protocol/learning/notebooks.ts'
import { ViewSwitcher } from '../../design/motion/components/ViewSwitcher.tsx'
import { easeOutCubic } from '../../design/motion/motion.ts'
import { useGlassModal } from '../../design/overlays/glass_modal_scope.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { LoadFailureView } from '../kit/failures.tsx'
import { FlowIconButton } from '../kit/flow_buttons.tsx'
import { LearningProgressBar } from '../kit/LearningProgressBar.tsx'
import { notebookFlowProvider } from '../learning_reads.ts'
import type { LevelKey } from '../learning_repository.ts'
import { LevelPreview } from './LevelPreview.tsx'
import styles from './LevelScreen.module.css'
import { LevelStudyView } from './LevelStudyView.tsx'
import { unitRun } from './unit_run.ts'

interface LevelScreenProps {
  readonly notebookId: string
  readonly unitId: string
}

/** One level: what it is about, until its content is there to be read. */
export function LevelScreen({ notebookId, unitId }: LevelScreenProps) {
  const texts = useTexts().notebookDetail.flow
  const page = useGlassModal()
  const { value: flow, error } = useAtomValue(notebookFlowProvider(notebookId))
  const readAgain = useSetAtom(notebookFlowProvider(notebookId))
  const { compilationId = '', units = [] } = flow?.path ?? {}
  const unit = units.find(({ id }) => id === unitId)
  return (
    <div className={styles.screen} data-testid="level-screen">
      <header className={styles.head}>
        <FlowIconButton
          icon={ChevronLeft}
          label={texts.backToPath}
          onPressed={() => page.close()}
          data-testid="level-back"
        />
      </header>
      {unit ? (
        <Level level={{ notebookId, compilationId, unitId }} unit={unit} />
      ) : (
        <LevelPage>
          {flow ? (
            <p className={styles.gone}>{texts.pathEmpty}</p>
          ) : error === undefined ? (
            <LearningProgressBar />
          ) : (
            <LoadFailureView error={error} onRetry={() => void readAgain()} />
          )}
        </LevelPage>
      )}
    </div>
  )
}

interface LevelProps {
  readonly level: LevelKey
  readonly unit: LearningPathUnit
}

const change = { durationMs: 360, curve: easeOutCubic }

function Level({ level, unit }: LevelProps) {
  const { content, isLoading } = useAtomValue(unitRun(level).provider)
  // A level that has its content begins with it: the preview would only flash.
  const isReady = content !== undefined || (isLoading && unit.hasContent)
  const view = isReady ? 'study' : 'preparing'
  const views = useRef<HTMLDivElement>(null)
  const shownView = useRef(view)
  useLayoutEffect(() => {
    if (shownView.current === view) return
    shownView.current = view
    // The button that had the focus has gone, and the keys that scroll go where the focus is.
    if (views.current?.contains(document.activeElement) || document.activeElement === document.body)
      views.current?.querySelector<HTMLElement>(`[data-view="${view}"] h1`)?.focus({ preventScroll: true })
  }, [view])
  return (
    <ViewSwitcher ref={views} viewKey={view} timing={change} className={styles.views ?? ''}>
      <LevelPage view={view}>
        {isReady ? (
          <LevelStudyView level={level} unit={unit} content={content} />
        ) : (
          <LevelPreview level={level} unit={unit} />
        )}
      </LevelPage>
    </ViewSwitcher>
  )
}

function LevelPage({ view, children }: { readonly view?: string; readonly children: ReactNode }) {
  return (
    <div className={styles.scroll} data-view={view} data-testid={view && `level-${view}`}>
      <div className={styles.content}>{children}</div>
    </div>
  )
}
