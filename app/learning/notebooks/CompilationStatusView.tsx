import { RotateCw } from 'lucide-react'
import { useTexts } from '../../l10n/l10n.ts'
import { TaskFailureLine } from '../kit/failures.tsx'
import { FlowPrimaryButton } from '../kit/flow_buttons.tsx'
import { TaskProgressView } from '../kit/TaskProgressView.tsx'
import styles from './CompilationStatusView.module.css'
import { type NotebookFlowState, notebookFlow } from './notebook_flow.ts'

interface CompilationStatusViewProps {
  readonly notebookId: string
  readonly state: NotebookFlowState
}

/** How far the path is, or why there is none. */
export function CompilationStatusView({ notebookId, state }: CompilationStatusViewProps) {
  const texts = useTexts().notebookDetail.flow
  const { stage, task } = state
  const isFailed = stage === 'failed'
  return (
    <section className={styles.view} data-testid={isFailed ? 'compilation-failed' : 'compilation-progress'}>
      <h2>{isFailed ? texts.failedTitle : texts.compilingTitle}</h2>
      <p>{isFailed ? texts.failedDescription : texts.compilingDescription}</p>
      {isFailed && task?.failure && <TaskFailureLine failure={task.failure} />}
      <TaskProgressView task={stage === 'starting' ? undefined : task} />
      {isFailed && (
        <FlowPrimaryButton
          icon={RotateCw}
          label={texts.retryCompilation}
          isNarrow
          onPressed={() => void notebookFlow(notebookId).startCompilation()}
          data-testid="retry-compilation"
        />
      )}
    </section>
  )
}
