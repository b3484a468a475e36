import { atom, useAtom, useAtomValue } from 'jotai'
import { ArrowUp, Plus, Search, Square } from 'lucide-react'
import { type KeyboardEvent, type RefObject, useContext, useEffect, useReducer, useRef } from 'react'
import { activeTabIdProvider } from '../../../browser/workspace/workspace.ts'
import { CircleIconButton } from '../../../design/buttons/CircleIconButton.tsx'
import { useCaretBehindText } from '../../../design/form/caret_behind_text.ts'
import { presentActionError } from '../../../design/overlays/action_errors.ts'
import { GlassSurface } from '../../../design/surface/GlassSurface.tsx'
import { pair, useTexts } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { desktopLayoutProvider } from '../../../webview/user_agent/user_agent.ts'
import { adaptPageInFront } from '../../adaptation/open_adaptation.ts'
import type { ConversationViewModel, ConversationViewState } from '../conversation/conversation_view_model.ts'
import { LeaveChat } from '../messages/chat_host.ts'
import type { SentFrom } from '../messages/use_conversation_scroll.ts'
import { AttachedImages, sayNotAttached, useImageChoice } from './AttachedImages.tsx'
import { attachmentsProvider, removeAttachments } from './attachments.ts'
import { showComposerActions } from './ChatComposerActions.tsx'
import styles from './QuickQaComposer.module.css'

const noAttachments = atom<readonly never[]>([])

interface QuickQaComposerProps {
  readonly conversation: ConversationViewModel
  readonly state: ConversationViewState
  readonly field: RefObject<HTMLTextAreaElement | null>
  /** Whoever has pressed something beside the field goes on typing in it. */
  readonly takeKeyboard: () => void
  /** Whoever comes to the chat, or back to it, can write at once. */
  readonly isFirstField: boolean
  readonly sentFrom: SentFrom
  /** Closed to a pill, or on its way: `--open` says how far. A press opens it. */
  readonly onCollapsedTap?: (() => void) | undefined
}

export function QuickQaComposer({
  conversation,
  state,
  field,
  takeKeyboard,
  isFirstField,
  sentFrom,
  onCollapsedTap,
}: QuickQaComposerProps) {
  const texts = useTexts()
  const leaveChat = useContext(LeaveChat)
  const [, setDraft] = useAtom(conversation.draftProvider)
  const [, draw] = useReducer((count: number) => count + 1, 0)
  // Whoever types while the panel opens is faster than what tells this field of a new text, and would lose each letter.
  const draft = store.get(conversation.draftProvider)
  const { threadId, isBusy } = state
  const images = useAtomValue(threadId === undefined ? noAttachments : attachmentsProvider(threadId))
  const body = useRef<HTMLDivElement>(null)
  const imageChoice = useImageChoice(threadId, takeKeyboard)
  const isOpen = onCollapsedTap === undefined
  const text = draft.trim()
  const canSend = !isBusy && threadId !== undefined && (text !== '' || images.length > 0)
  useCaretBehindText(field)
  useEffect(() => {
    if (!isOpen) field.current?.blur()
  }, [isOpen, field])

  const sayUnavailable = (error: unknown) =>
    presentActionError(error, texts.notebookDetail.conversationUnavailable)
  const send = async () => {
    if (threadId === undefined) {
      if (text !== '') await sayUnavailable(texts.notebookDetail.conversationNotReady)
      return
    }
    if (!canSend) return
    // At once: the person may type on while the question is on its way.
    setDraft('')
    const putBack = () => setDraft((since) => [text, since].filter(Boolean).join('\n'))
    const failed = (await Promise.all(images.map(({ upload }) => upload))).find(
      ({ outcome }) => outcome === 'failure',
    )
    if (failed?.outcome === 'failure') {
      putBack()
      return sayNotAttached(failed.error)
    }
    sentFrom.current = body.current?.getBoundingClientRect()
    const uploads = images.map(({ id }) => id)
    const isTaken = await conversation.sendMessage(
      text,
      uploads.length > 0 ? { threadId, uploads } : undefined,
    )
    if (!isTaken) {
      sentFrom.current = undefined
      putBack()
      return
    }
    removeAttachments(threadId, images, { areSent: true })
    if (store.get(desktopLayoutProvider)) takeKeyboard()
    // The answer needs the room that a keyboard on the screen takes, unless somebody types on.
    else if (store.get(conversation.draftProvider) === '') field.current?.blur()
  }
  const openActions = async () => {
    const action = await showComposerActions(conversation)
    if (action === 'uploadImages') return imageChoice.choose()
    // The page is to be seen meanwhile.
    const hasPage = store.get(activeTabIdProvider) !== undefined
    if (action === 'pageAdapter' && hasPage && adaptPageInFront()) leaveChat()
    if (!action || (action === 'pageAdapter' && hasPage)) return
    try {
      if (action === 'browserUse') await conversation.startBrowserUseThread()
      else if (action === 'pageAdapter') await conversation.startPageAdapterThread()
      else await conversation.startNewThread()
      // What stands there may be what is to be done on the pages.
      if (action === 'newChat') setDraft('')
      field.current?.focus()
    } catch (error) {
      await sayUnavailable(error)
    }
  }
  const stop = () => {
    takeKeyboard()
    void conversation.thread?.cancelRun()
  }
  const sendByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    void send()
  }
  return (
    <div className={styles.composer} data-open={isOpen || undefined} data-testid="notebook-chat-input-bar">
      {isOpen && threadId !== undefined && <AttachedImages threadId={threadId} />}
      <GlassSurface
        ref={body}
        glass
        style={{ borderRadius: 'calc(22px + 10px * var(--open, 1))' }}
        className={styles.body}
        data-testid="notebook-chat-input-trigger"
        onClick={onCollapsedTap}
      >
        <span aria-hidden className={styles.pill}>
          <Search size={16} />
          {texts.notebookDetail.askPlaceholder}
        </span>
        <div className={styles.row} inert={!isOpen}>
          <CircleIconButton
            icon={Plus}
            size={44}
            iconSize={22}
            background="transparent"
            tooltip={texts.conversation.toolsTitle}
            aria-label={texts.notebookDetail.newConversation}
            data-testid="notebook-chat-tools-button"
            onPressed={isBusy ? undefined : () => void openActions()}
          />
          <textarea
            ref={field}
            data-autofocus={isFirstField || undefined}
            className={styles.field}
            rows={1}
            value={draft}
            placeholder={texts.notebookDetail.askPlaceholder}
            aria-label={texts.notebookDetail.askPlaceholder}
            enterKeyHint="send"
            data-testid="notebook-chat-input-field"
            onChange={({ target }) => {
              setDraft(target.value)
              draw()
            }}
            onKeyDown={sendByKey}
          />
          <CircleIconButton
            icon={isBusy ? Square : ArrowUp}
            size={44}
            iconSize={isBusy ? 16 : 22}
            background="var(--action)"
            iconColour="var(--on-action)"
            className={`${styles.send} ${isBusy ? styles.stop : ''}`}
            tooltip={isBusy ? texts.chat.stopLabel : pair('发送', 'Send')}
            data-testid="notebook-chat-send-button"
            preventFocusOnPress
            onPressed={isBusy ? stop : canSend ? () => void send() : undefined}
          />
        </div>
      </GlassSurface>
      {imageChoice.input}
    </div>
  )
}
