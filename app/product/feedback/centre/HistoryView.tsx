import { useAtomValue } from 'jotai'
import { CircleAlert, MessagesSquare, RefreshCw, UserCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { accountServiceProvider, openAccountAuthPage } from '../../../account/account.ts'
import { CircleIconButton } from '../../../design/buttons/CircleIconButton.tsx'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { Phrase } from '../../../design/pieces/Phrase.tsx'
import { Spinner } from '../../../design/pieces/Spinner.tsx'
import { PressableBox } from '../../../design/press/PressableBox.tsx'
import { pushPage } from '../../../design/routes/pages.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { ConversationPage } from '../conversation/ConversationPage.tsx'
import { dateText } from '../dates.ts'
import type { FeedbackItem } from '../feedback_repository.ts'
import { StatusChip } from '../StatusChip.tsx'
import styles from './HistoryView.module.css'
import type { FeedbackHistory } from './use_feedback_history.ts'

/** What the person has sent, and how far it has come. */
export function HistoryView(history: FeedbackHistory) {
  const { isLoading, load } = history
  const texts = useTexts().settings.feedback
  const isSignedIn = useAtomValue(accountServiceProvider) !== undefined
  return (
    <div className={styles.view}>
      <header className={styles.header}>
        <h2>{texts.historyTitle}</h2>
        <CircleIconButton
          icon={RefreshCw}
          size={40}
          iconSize={18}
          background="transparent"
          tooltip={texts.refresh}
          data-testid="feedback-refresh-button"
          onPressed={isSignedIn && !isLoading ? () => void load() : undefined}
        />
      </header>
      {isSignedIn ? <SentFeedback {...history} /> : <SignedOut />}
    </div>
  )
}

/** What was sent is read as soon as somebody has signed in. */
function SignedOut() {
  const texts = useTexts()
  return (
    <Notice icon={<UserCheck aria-hidden size={38} />}>
      <p>
        <Phrase>{texts.settings.feedback.loginRequired}</Phrase>
      </p>
      <GlassActionButton
        label={texts.dialog.goLogin}
        width={160}
        data-testid="feedback-login-button"
        onPressed={() => void openAccountAuthPage()}
      />
    </Notice>
  )
}

function SentFeedback({ result, isLoading, load }: FeedbackHistory) {
  const texts = useTexts().settings.feedback
  const reload = (
    <GlassActionButton
      icon={RefreshCw}
      label={texts.retry}
      width={140}
      data-testid="feedback-reload-button"
      onPressed={() => void load()}
    />
  )
  if (isLoading) {
    return (
      <div className={styles.progress}>
        <Spinner />
      </div>
    )
  }
  if (!result) return null
  if (result.outcome === 'failure') {
    return (
      <Notice icon={<CircleAlert aria-hidden size={36} color="var(--danger)" />}>
        <p role="alert">
          <Phrase>{texts.loadFailed}</Phrase>
        </p>
        {reload}
      </Notice>
    )
  }
  if (result.outcome === 'authHandled') {
    return (
      <Notice>
        <p>
          <Phrase>{texts.loginRequired}</Phrase>
        </p>
        {reload}
      </Notice>
    )
  }
  if (result.value.length === 0) {
    return (
      <Notice icon={<MessagesSquare aria-hidden size={38} />}>
        <strong>{texts.emptyTitle}</strong>
        <p className={styles.quiet}>
          <Phrase>{texts.emptyBody}</Phrase>
        </p>
      </Notice>
    )
  }
  const open = async (item: FeedbackItem) => {
    await pushPage((page) => <ConversationPage item={item} onBack={() => page.close()} />)
    await load()
  }
  return (
    <div className={styles.cards}>
      {result.value.map((item) => (
        <FeedbackCard key={item.id} item={item} onTap={() => void open(item)} />
      ))}
    </div>
  )
}

function Notice({ icon, children }: { readonly icon?: ReactNode; readonly children: ReactNode }) {
  return (
    <div className={styles.notice}>
      {icon}
      {children}
    </div>
  )
}

interface FeedbackCardProps {
  readonly item: FeedbackItem
  readonly onTap: () => void
}

function FeedbackCard({ item, onTap }: FeedbackCardProps) {
  const texts = useTexts().settings.feedback
  const { id, title, content, category, status, unreadCount, createdAt } = item
  return (
    <PressableBox
      className={styles.card}
      borderRadius={8}
      onTap={onTap}
      data-testid={`feedback-history-${id}`}
    >
      <span className={styles.first}>
        <strong>{title}</strong>
        {unreadCount > 0 && (
          <span className={styles.news} data-testid={`feedback-history-unread-${id}`}>
            {texts.thread.newReply}
          </span>
        )}
        <StatusChip status={status} />
      </span>
      <span className={styles.about}>
        {texts.categories[category]} · {texts.submittedAt({ time: dateText(createdAt) })}
      </span>
      <span className={styles.preview}>{content}</span>
    </PressableBox>
  )
}
