import { useAtomValue } from 'jotai'
import { Search, SquarePen, X } from 'lucide-react'
import { useEffect, useState } from 'react'
import { startOfDay } from '../../../browser/history/history_days.ts'
import { CircleIconButton } from '../../../design/buttons/CircleIconButton.tsx'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { RowsToCome } from '../../../design/motion/components/RowsToCome.tsx'
import { presentActionError } from '../../../design/overlays/action_errors.ts'
import { SearchOverlay } from '../../../design/overlays/SearchOverlay.tsx'
import { Phrase } from '../../../design/pieces/Phrase.tsx'
import { dateFormat } from '../../../l10n/date_format.ts'
import { appLocaleProvider, currentTranslations, useTexts } from '../../../l10n/l10n.ts'
import type { ConversationViewModel, ConversationViewState } from '../conversation/conversation_view_model.ts'
import styles from './ChatHistoryPanel.module.css'
import { ChatHistoryRow } from './ChatHistoryRow.tsx'
import { type ChatHistoryGroup, firstChats, groupConversationHistory } from './chat_history_groups.ts'

interface ChatHistoryPanelProps {
  readonly conversation: ConversationViewModel
  readonly state: ConversationViewState
  /** A chat was chosen, or a new one begun. */
  readonly onChosen: () => void
  readonly onClose: () => void
}

/** More than fit into a large window. */
const builtAtFirst = 40

/** All chats by day, to be searched, renamed and removed. */
export function ChatHistoryPanel({ conversation, state, onChosen, onClose }: ChatHistoryPanelProps) {
  const { chat, notebookDetail } = useTexts()
  const [query, setQuery] = useState<string>()
  const [isCreating, setIsCreating] = useState(false)
  const [builtCount, setBuiltCount] = useState(builtAtFirst)
  const groups = groupConversationHistory(state.threads, useToday(), query)
  const count = groups.reduce((sum, { entries }) => sum + entries.length, 0)
  const create = async () => {
    setIsCreating(true)
    try {
      await conversation.startNewThread()
      onChosen()
    } catch (error) {
      await presentActionError(error, notebookDetail.conversationUnavailable)
    } finally {
      setIsCreating(false)
    }
  }
  return (
    <nav className={styles.panel} aria-label={notebookDetail.threadListTitle}>
      <div className={styles.list} data-testid="agent-thread-history-global">
        <header className={styles.head}>
          <div>
            <h2>{notebookDetail.threadListTitle}</h2>
            <p>{chat.history.conversationCount({ count: state.threads.length })}</p>
          </div>
          <CircleIconButton
            icon={X}
            tooltip={currentTranslations().app.close}
            background="transparent"
            data-testid="conversation-history-close"
            onPressed={onClose}
          />
        </header>
        {groups.length === 0 && (
          <p className={styles.empty}>
            <Phrase>{query?.trim() ? chat.history.noResults : chat.history.empty}</Phrase>
          </p>
        )}
        <div>
          {firstChats(groups, builtCount).map((group) => (
            <section key={group.period === 'earlier' ? group.monthStart.getTime() : group.period}>
              <GroupTitle group={group} />
              {group.entries.map((thread) => (
                <ChatHistoryRow
                  key={thread.threadId}
                  thread={thread}
                  isShown={thread.threadId === state.threadId}
                  conversation={conversation}
                  onChosen={onChosen}
                />
              ))}
            </section>
          ))}
          {builtCount < count && <RowsToCome builtCount={builtCount} count={count} onNear={setBuiltCount} />}
        </div>
      </div>
      <SearchOverlay
        query={query}
        onChanged={setQuery}
        onCancel={() => setQuery(undefined)}
        placeholder={chat.history.search}
        clearLabel={currentTranslations().browser.tabOverview.clearSearch}
        cancelLabel={currentTranslations().browser.tabOverview.cancelSearch}
        keyPrefix="conversation-history-search"
        identity="global"
        emptyText=""
      >
        <div className={styles.bar}>
          <GlassActionButton
            width="100%"
            height={52}
            cornerRadius={26}
            icon={Search}
            label={chat.history.search}
            contentColour="var(--secondary-foreground)"
            data-testid="conversation-history-search-toggle"
            onPressed={() => setQuery('')}
          />
          <GlassActionButton
            width={52}
            height={52}
            cornerRadius={26}
            icon={SquarePen}
            aria-label={notebookDetail.threadNewTitle}
            data-testid="agent-thread-create-button"
            onPressed={isCreating ? undefined : () => void create()}
          />
        </div>
      </SearchOverlay>
    </nav>
  )
}

function GroupTitle({ group: { period, monthStart } }: { readonly group: ChatHistoryGroup }) {
  const { history } = useTexts().chat
  const locale = useAtomValue(appLocaleProvider)
  const title =
    period === 'earlier'
      ? dateFormat(locale, { year: 'numeric', month: 'long' }).format(monthStart)
      : history[period]
  return <h3 className={styles.period}>{title}</h3>
}

/** The time at which this day was first seen; another one after midnight. */
function useToday(): Date {
  const [now, setNow] = useState(() => new Date())
  useEffect(() => {
    const timer = setTimeout(() => setNow(new Date()), startOfDay(now, 1).getTime() - Date.now())
    return () => clearTimeout(timer)
  }, [now])
  return now
}
