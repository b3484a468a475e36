import { ChevronRight, FileSearch } from 'lucide-react'
import type { AgentChildExecution } from '../../../../protocol/agent_threads.ts'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { useAgentName } from '../agent_name.ts'
import type { ConversationViewModel } from '../conversation/conversation_view_model.ts'
import styles from './ChildTaskRow.module.css'
import { openChildTask } from './open_child_task.ts'

interface ChildTaskRowProps {
  readonly task: AgentChildExecution
  readonly conversation: ConversationViewModel
}

/** Leads to the chat in which another assistant does what it was asked to. */
export function ChildTaskRow({ task, conversation }: ChildTaskRowProps) {
  const texts = useTexts().conversation
  const { agentId, title, status } = task
  const name = useAgentName(agentId)
  const isLaunched = status === 'launched'
  return (
    <PressableBox
      className={styles.task}
      borderRadius={14}
      onTap={isLaunched ? () => void openChildTask(conversation, task) : undefined}
    >
      <FileSearch aria-hidden size={18} />
      <span className={styles.name}>
        {name} <small>{title}</small>
      </span>
      <span className={styles.status}>
        {isLaunched
          ? texts.openChildTask
          : status === 'prepared'
            ? texts.childTaskPreparing
            : texts.childTaskUnavailable}
      </span>
      {isLaunched && <ChevronRight aria-hidden size={14} />}
    </PressableBox>
  )
}
