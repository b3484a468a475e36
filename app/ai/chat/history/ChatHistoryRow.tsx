import { useAtomValue } from 'jotai'
import { Check, Ellipsis } from 'lucide-react'
import type { AgentThreadCatalogEntry } from '../../../../protocol/agent_threads.ts'
import { CircleIconButton } from '../../../design/buttons/CircleIconButton.tsx'
import { NameLines } from '../../../design/lists/NameLines.tsx'
import { Spinner } from '../../../design/pieces/Spinner.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { dateFormat } from '../../../l10n/date_format.ts'
import { appLocaleProvider, useTexts } from '../../../l10n/l10n.ts'
import type { ConversationViewModel } from '../conversation/conversation_view_model.ts'
import styles from './ChatHistoryRow.module.css'
import { showChatOptions } from './chat_options.tsx'
import { ThreadAvatar } from './ThreadAvatar.tsx'

interface ChatHistoryRowProps {
  readonly thread: AgentThreadCatalogEntry
  readonly isShown: boolean
  readonly conversation: ConversationViewModel
  readonly onChosen: () => void
}

export function ChatHistoryRow({ thread, isShown, conversation, onChosen }: ChatHistoryRowProps) {
  const texts = useTexts().notebookDetail
  const locale = useAtomValue(appLocaleProvider)
  const { threadId, title, activeExecutionId, updatedAtMs } = thread
  const isAnswering = activeExecutionId !== undefined
  const time = dateFormat(locale, { hour: 'numeric', minute: '2-digit' }).format(updatedAtMs)
  const choose = () => {
    if (!isShown) conversation.chooseThread(threadId)
    onChosen()
  }
  const openOptions = () => void showChatOptions(conversation, thread)
  return (
    <div className={styles.row} data-shown={isShown || undefined} data-testid={`agent-thread-${threadId}`}>
      <PressableBox
        className={styles.main}
        borderRadius={18}
        aria-label={title}
        aria-current={isShown || undefined}
        data-testid={`agent-thread-select-${threadId}`}
        onTap={choose}
        onLongPress={openOptions}
      >
        <ThreadAvatar title={title} size={40} />
        <NameLines name={title} detail={isAnswering ? texts.threadRunning : time} className={styles.texts} />
        {isAnswering ? <Spinner size={14} /> : isShown && <Check aria-hidden size={14} opacity={0.5} />}
      </PressableBox>
      <CircleIconButton
        icon={Ellipsis}
        size={36}
        tooltip={texts.threadMenu}
        background="transparent"
        data-testid={`agent-thread-options-${threadId}`}
        onPressed={openOptions}
      />
    </div>
  )
}
