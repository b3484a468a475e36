import { memo } from 'react'
import type { AgentChildExecution } from '../../../../protocol/agent_threads.ts'
import type { ConversationViewModel } from '../conversation/conversation_view_model.ts'
import type { ConversationItem } from '../messages/timeline.ts'
import styles from './ProcessStepRow.module.css'
import { ReasoningStep } from './ReasoningStep.tsx'
import { ToolStep } from './ToolStep.tsx'

interface ProcessStepRowProps {
  readonly step: ConversationItem
  readonly isCurrent: boolean
  readonly task: AgentChildExecution | undefined
  readonly conversation: ConversationViewModel
}

export const ProcessStepRow = memo(function ProcessStepRow({
  step,
  isCurrent,
  ...child
}: ProcessStepRowProps) {
  return (
    <div className={styles.row} data-current={isCurrent || undefined}>
      {step.tag === 'message' && <ReasoningStep text={step.reasoning ?? ''} isCurrent={isCurrent} />}
      {step.tag === 'tool' && <ToolStep operation={step.operation} isCurrent={isCurrent} {...child} />}
    </div>
  )
})
