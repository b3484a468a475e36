import { useAtomValue, useSetAtom } from 'jotai'
import { ChevronLeft, List } from 'lucide-react'
import type { LearningPathUnit } from '../../../protocol/learning/notebooks.ts'
import { ViewSwitcher } from '../../design/motion/components/ViewSwitcher.tsx'
import { easeOutCubic } from '../../design/motion/motion.ts'
import { useGlassModal } from '../../design/overlays/glass_modal_scope.ts'
import { useTexts } from '../../l10n/l10n.ts'
import { LoadFailureView } from '../kit/failures.tsx'
import { FlowIconButton } from '../kit/flow_buttons.tsx'
import { LearningProgressBar } from '../kit/LearningProgressBar.tsx'
import { LessonPageScroll } from '../kit/LessonPageScroll.tsx'
import { useCloseWhenGone } from '../kit/use_close_when_gone.ts'
import { notebookFlowProvider } from '../learning_reads.ts'
import type { LevelKey } from '../learning_repository.ts'
import { showLessonContentsSheet } from '../lessons/activities/LessonContentsSheet.tsx'
import { orderedLessonActivities } from '../lessons/activities/ordered_activities.ts'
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
  const { notebookDetail, sectionStudy } = useTexts()
  const page = useGlassModal()
  const { value: flow, error } = useAtomValue(notebookFlowProvider(notebookId))
  const readAgain = useSetAtom(notebookFlowProvider(notebookId))
  const { compilationId = '', units = [] } = flow?.path ?? {}
  const unit = units.find(({ id }) => id === unitId)
  // The path can be made anew meanwhile.
  useCloseWhenGone(flow !== undefined && !unit, sectionStudy.gone)
  const leave = () => page.close()
  return (
    <div className={styles.screen} data-testid="level-screen">
      <header className={styles.head}>
        <FlowIconButton
          icon={ChevronLeft}
          label={notebookDetail.flow.backToPath}
          onPressed={leave}
          data-testid="level-back"
        />
        {unit && <LessonHead level={{ notebookId, compilationId, unitId }} unit={unit} />}
      </header>
      {unit ? (
        <Level level={{ notebookId, compilationId, unitId }} unit={unit} onFinished={leave} />
      ) : (
        <LessonPageScroll>
          {error === undefined ? (
            <LearningProgressBar />
          ) : (
            <LoadFailureView error={error} onRetry={() => void readAgain()} />
          )}
        </LessonPageScroll>
      )}
    </div>
  )
}

interface LevelProps {
  readonly level: LevelKey
  readonly unit: LearningPathUnit
}

/** Once there is something to practise. */
function LessonHead({ level, unit }: LevelProps) {
  const texts = useTexts().unitStudy
  const { content } = useAtomValue(unitRun(level).provider)
  if (!content || content.activities.length === 0) return undefined
  const activities = orderedLessonActivities(unit, content.activities)
  return (
    <>
      <p className={styles.title}>{unit.title}</p>
      <FlowIconButton
        icon={List}
        label={texts.contents}
        onPressed={() => void showLessonContentsSheet({ level, unit, activities })}
        data-testid="lesson-contents-open"
      />
    </>
  )
}

const change = { durationMs: 360, curve: easeOutCubic }

function Level({ level, unit, onFinished }: LevelProps & { readonly onFinished: () => void }) {
  const { content, isLoading } = useAtomValue(unitRun(level).provider)
  // A level that has its content begins with it: the preview would only flash.
  const isReady = content !== undefined || (isLoading && unit.hasContent)
  return (
    <ViewSwitcher viewKey={isReady ? 'study' : 'preparing'} timing={change} className={styles.views ?? ''}>
      {!isReady ? (
        <LessonPageScroll>
          <LevelPreview level={level} unit={unit} />
        </LessonPageScroll>
      ) : (
        content && <LevelStudyView level={level} unit={unit} content={content} onFinished={onFinished} />
      )}
    </ViewSwitcher>
  )
}
