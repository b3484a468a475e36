import { RotateCw, Square } from 'lucide-react'
import { GlassActionButton } from '../../design/buttons/GlassActionButton.tsx'
import { pair, useTexts } from '../../l10n/l10n.ts'
import { TaskFailureLine } from '../kit/failures.tsx'
import { FlowPrimaryButton } from '../kit/flow_buttons.tsx'
import { TaskProgressView } from '../kit/TaskProgressView.tsx'
import { learningRepository } from '../learning_repository.ts'
import styles from './CompilationStatusView.module.css'
import { titleOfFailure } from './FlowStatusHeadline.tsx'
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
  const isStopped = task?.status === 'cancelled'
  return (
    <section className={styles.view} data-testid={isFailed ? 'compilation-failed' : 'compilation-progress'}>
      <h2>{isFailed ? titleOfFailure(state) : texts.compilingTitle}</h2>
      <p>{isFailed ? (isStopped ? stopped() : texts.failedDescription) : texts.compilingDescription}</p>
      {isFailed && task?.failure && <TaskFailureLine failure={task.failure} />}
      <TaskProgressView task={stage === 'starting' ? undefined : task} />
      {stage === 'compiling' && (
        <GlassActionButton
          icon={Square}
          label={pair('停止', 'Stop')}
          className={styles.stop ?? ''}
          onPressed={() => void learningRepository.stopCompilation(notebookId)}
          data-testid="stop-compilation"
        />
      )}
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

const stopped = () =>
  pair(
    '生成被手动停止，或因 AI 功能关闭而停止。再次生成时会从停下的地方继续。',
    'It was stopped, by hand or because AI was switched off. The next try goes on from there.',
  )
