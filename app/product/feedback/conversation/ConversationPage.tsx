import { ArrowUp, RefreshCw } from 'lucide-react'
import { type RefObject, useLayoutEffect, useRef } from 'react'
import { GlassNavPage } from '../../../design/bars/GlassNavPage.tsx'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { Spinner } from '../../../design/pieces/Spinner.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { timeText } from '../dates.ts'
import type { FeedbackItem, FeedbackMessage } from '../feedback_repository.ts'
import { StatusChip } from '../StatusChip.tsx'
import { Composer } from './Composer.tsx'
import styles from './ConversationPage.module.css'
import { useConversation } from './use_conversation.ts'

interface ConversationPageProps {
  readonly item: FeedbackItem
  readonly onBack: () => void
}

/** One feedback: what the person wrote, what the staff say, and room to add more. */
export function ConversationPage({ item: given, onBack }: ConversationPageProps) {
  const texts = useTexts().settings.feedback
  const conversation = useConversation(given)
  const { item, phase, load, add } = conversation
  const list = useRef<HTMLDivElement>(null)
  useEndInSight(list, phase === 'there' ? (conversation.messages.at(-1)?.id ?? 0) : undefined)
  return (
    <GlassNavPage
      title={item.title}
      compactTitle
      onBack={onBack}
      closeKey="feedback-thread-back"
      scrollable={false}
      data-testid="feedback-thread"
    >
      <div className={styles.page}>
        <div className={styles.status}>
          <StatusChip status={item.status} data-testid="feedback-thread-status-chip" />
        </div>
        {phase === 'loading' && (
          <div className={styles.progress}>
            <Spinner />
          </div>
        )}
        {phase === 'failed' && (
          <div className={styles.failure}>
            <p role="alert">{texts.thread.loadFailed}</p>
            <GlassActionButton
              icon={RefreshCw}
              label={texts.retry}
              data-testid="feedback-thread-retry"
              onPressed={() => void load()}
            />
          </div>
        )}
        {phase === 'there' && (
          <div ref={list} className={styles.list} data-testid="feedback-thread-view">
            <Said {...conversation} />
          </div>
        )}
        <Composer feedbackId={item.id} onSent={add} />
      </div>
    </GlassNavPage>
  )
}

/** After loading, and after each new message; older ones leave the person where he reads. */
function useEndInSight(list: RefObject<HTMLDivElement | null>, newest: number | undefined): void {
  useLayoutEffect(() => {
    if (newest !== undefined) list.current?.scrollTo({ top: list.current.scrollHeight })
  }, [list, newest])
}

function Said(conversation: ReturnType<typeof useConversation>) {
  const { item, messages, hasMore, isLoadingEarlier, loadEarlier } = conversation
  const texts = useTexts().settings.feedback.thread
  const derived = messages.length === 0 ? item.adminReply?.trim() : undefined
  return (
    <>
      {hasMore && (
        <GlassActionButton
          className={styles.earlier ?? ''}
          icon={ArrowUp}
          iconSize={15}
          label={texts.loadEarlier}
          data-testid="feedback-thread-load-earlier"
          onPressed={isLoadingEarlier ? undefined : () => void loadEarlier()}
        />
      )}
      <Bubble
        author="user"
        text={item.content}
        at={item.createdAt}
        data-testid="feedback-thread-first-post"
      />
      {derived && (
        <Bubble
          author="admin"
          text={derived}
          at={item.updatedAt}
          data-testid="feedback-thread-derived-admin-reply"
        />
      )}
      {messages.map(({ id, author, body, createdAt }) => (
        <Bubble
          key={id}
          author={author}
          text={body}
          at={createdAt}
          data-testid={`feedback-thread-message-${id}`}
        />
      ))}
    </>
  )
}

interface BubbleProps extends Pick<FeedbackMessage, 'author'> {
  readonly text: string
  readonly at: Date
  readonly 'data-testid': string
}

function Bubble({ author, text, at, ...rest }: BubbleProps) {
  const texts = useTexts().settings.feedback.thread
  return (
    <div {...rest} className={styles.said} data-author={author}>
      <span className={styles.author}>{author === 'user' ? texts.you : texts.officialReply}</span>
      <p>{text}</p>
      <time dateTime={at.toISOString()}>{timeText(at)}</time>
    </div>
  )
}
