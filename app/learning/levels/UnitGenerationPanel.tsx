import { useAtomValue } from 'jotai'
import { RotateCw, Sparkles } from 'lucide-react'
import { Phrase } from '../../design/pieces/Phrase.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { FlowErrorLine, TaskFailureLine } from '../kit/failures.tsx'
import { FlowPrimaryButton } from '../kit/flow_buttons.tsx'
import { LearningProgressBar } from '../kit/LearningProgressBar.tsx'
import { TaskProgressView } from '../kit/TaskProgressView.tsx'
import type { LevelKey } from '../learning_repository.ts'
import styles from './UnitGenerationPanel.module.css'
import { unitRun } from './unit_run.ts'

/** Makes the content of a level, and tells how far that is or why it has failed. */
export function UnitGenerationPanel({ level }: { readonly level: LevelKey }) {
  const texts = useTexts().notebookDetail.flow
  const run = unitRun(level)
  const { isLoading, error, task, content } = useAtomValue(run.provider)
  // What has just been made comes up as soon as the page around this has read it.
  if (isLoading || content) return <LearningProgressBar />
  if (error !== undefined)
    return (
      <div className={styles.panel}>
        <FlowErrorLine error={error} />
        <FlowPrimaryButton
          icon={RotateCw}
          label={texts.unitReload}
          onPressed={() => void run.reload()}
          data-testid="reload-unit"
        />
      </div>
    )

  switch (task?.status) {
    case 'queued':
    case 'running':
      return (
        <section className={styles.panel} data-passing data-testid="unit-generating">
          <h2>{texts.unitGenerating}</h2>
          <p>
            <Phrase>{texts.compilingDescription}</Phrase>
          </p>
          <TaskProgressView task={task} />
        </section>
      )
    case 'completed':
      return (
        <div className={styles.panel} data-centred>
          <p>
            <Phrase>{texts.unitContentUnavailable}</Phrase>
          </p>
          <FlowPrimaryButton
            label={texts.unitReload}
            isNarrow
            onPressed={() => void run.reload()}
            data-testid="reload-unit"
          />
        </div>
      )
    default:
      return (
        <div className={styles.panel}>
          {task && (
            <>
              <p>
                <Phrase>{texts.unitGenerationFailed}</Phrase>
              </p>
              {task.failure && <TaskFailureLine failure={task.failure} />}
              <TaskProgressView task={task} />
            </>
          )}
          <FlowPrimaryButton
            icon={task ? RotateCw : Sparkles}
            label={task ? texts.unitRetryGeneration : texts.unitGenerate}
            onPressed={() => void run.generate()}
            data-testid="generate-unit-content"
          />
        </div>
      )
  }
}
