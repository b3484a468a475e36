import type { NotebookProgress } from '../../../protocol/learning/service.ts'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { useDismissEnclosingSheet } from '../../design/overlays/sheet_scope.ts'
import { currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { TaskFailureLine } from '../kit/failures.tsx'
import { LearningAsyncView } from '../kit/LearningAsyncView.tsx'
import { LearningProgressBar } from '../kit/LearningProgressBar.tsx'
import { showLearningSheet } from '../kit/learning_sheet.tsx'
import { learningRepository } from '../learning_repository.ts'
import { openLearningMap } from '../study_pages.tsx'
import { notebookProgressProvider } from '../study_reads.ts'
import styles from './PreparationProgress.module.css'
import { useBusyAction } from './use_busy_action.ts'

interface PreparationOptions {
  /** Of this notebook: closing the sheet leads back to it. */
  readonly isOverMap?: boolean
}

export function showPreparation(notebookId: string, options: PreparationOptions = {}): Promise<void> {
  return showLearningSheet(() => ({
    title: currentTranslations().learningHome.preparation.title,
    children: <PreparationProgress notebookId={notebookId} {...options} />,
  }))
}

interface PreparationProps extends PreparationOptions {
  readonly notebookId: string
}

/** How far a notebook's material has become a learning map. */
export function PreparationProgress({ notebookId, isOverMap = false }: PreparationProps) {
  return (
    <LearningAsyncView provider={notebookProgressProvider(notebookId)}>
      {(progress) => <Progress {...{ notebookId, isOverMap, progress }} />}
    </LearningAsyncView>
  )
}

interface ProgressProps extends PreparationProps {
  readonly progress: NotebookProgress
}

function Progress({ notebookId, isOverMap, progress }: ProgressProps) {
  const texts = useTexts().learningHome.preparation
  const dismiss = useDismissEnclosingSheet()
  const [isBusy, run] = useBusyAction()
  const title = texts[progress.tag === 'running' ? progress.activity : progress.tag]
  const steps = {
    pause: { label: texts.pause, act: () => run(() => learningRepository.stopCompilation(notebookId)) },
    goOn: { label: texts.goOn, act: () => run(() => learningRepository.startCompilation(notebookId)) },
    openMap: {
      label: texts.openMap,
      act: () => dismiss().then(() => (isOverMap ? undefined : openLearningMap(notebookId))),
    },
  }
  const step = progress.tag === 'running' ? 'pause' : progress.tag === 'ready' ? 'openMap' : 'goOn'
  return (
    <div className={styles.view} data-testid="preparation-progress" data-state={progress.tag}>
      <h3 aria-live="polite">{title}</h3>
      {progress.tag === 'running' && <LearningProgressBar value={progress.percent / 100} label={title} />}
      {progress.tag === 'failed' && progress.failure && <TaskFailureLine failure={progress.failure} />}
      <GlassActionButton
        width="100%"
        label={steps[step].label}
        background={step === 'openMap' ? 'var(--action)' : undefined}
        onPressed={isBusy ? undefined : () => void steps[step].act()}
        data-testid={`preparation-${step}`}
      />
    </div>
  )
}
