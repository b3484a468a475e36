import { useAtomValue } from 'jotai'
import { ArrowLeft, ChevronDown, Ellipsis, MessageCirclePlus, PanelLeft, X } from 'lucide-react'
import {
  type CSSProperties,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { CircleIconButton } from '../../../design/buttons/CircleIconButton.tsx'
import { GlassMenuButton } from '../../../design/menus/GlassMenuButton.tsx'
import { presentActionError } from '../../../design/overlays/action_errors.ts'
import { Spinner } from '../../../design/pieces/Spinner.tsx'
import { currentTranslations, useTexts } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { desktopLayoutProvider } from '../../../webview/user_agent/user_agent.ts'
import { aiAgentAvailable } from '../../switch/ai_switch.ts'
import { QuickQaComposer } from '../composer/QuickQaComposer.tsx'
import { conversationInFrontProvider } from '../conversation/conversation_in_front.ts'
import type { ConversationViewModel, ConversationViewState } from '../conversation/conversation_view_model.ts'
import { ChatHistoryPanel } from '../history/ChatHistoryPanel.tsx'
import { ConversationView } from '../messages/ConversationView.tsx'
import { LeaveChat } from '../messages/chat_host.ts'
import type { SentFrom } from '../messages/use_conversation_scroll.ts'
import { ChatModelCapsule } from '../model_menu/ChatModelCapsule.tsx'
import styles from './AssistantConversationPage.module.css'
import { ConversationPageSheet } from './ConversationPageSheet.tsx'
import { leadsToChatProvider, markChatOpen } from './open_chats.ts'
import { ThreadSidebarDrawer } from './ThreadSidebarDrawer.tsx'

export interface AssistantConversationPageProps {
  readonly onClose: () => void
  /** On a narrow screen the list of chats comes first otherwise. */
  readonly startsOnConversation?: boolean
  /** Whoever came by a key has a keyboard. On a phone one would come up and cover half of the chat. */
  readonly takesKeyboard?: boolean
  /** In place of the menu, where nothing around the chat closes it. */
  readonly hasCloseButton?: boolean
  readonly field?: RefObject<HTMLTextAreaElement | null>
  /** While the composer is a pill: what a press on it does. */
  readonly onCollapsedComposerTap?: (() => void) | undefined
}

const wideFrom = 840

/** The chat that can be asked from everywhere, with the list of all chats beside or below it. */
export function AssistantConversationPage(props: AssistantConversationPageProps) {
  const { disabledMessage } = useTexts().settings.fields.disableAi
  if (!useAtomValue(aiAgentAvailable)) return <p className={styles.off}>{disabledMessage}</p>
  return (
    <LeaveChat value={props.onClose}>
      <Conversation {...props} />
    </LeaveChat>
  )
}

function Conversation({
  onClose,
  startsOnConversation = false,
  takesKeyboard = false,
  hasCloseButton = false,
  field,
  onCollapsedComposerTap,
}: AssistantConversationPageProps) {
  const conversation = useAtomValue(conversationInFrontProvider)
  const state = useAtomValue(conversation.stateProvider)
  const isWide = useIsWide()
  const [showsThreads, setShowsThreads] = useState(!isWide && !startsOnConversation)
  const ownField = useRef<HTMLTextAreaElement>(null)
  // The first time, the chat is loaded after its layer has opened.
  useEffect(() => {
    if (takesKeyboard) ownField.current?.focus({ preventScroll: true })
  }, [takesKeyboard])
  useEffect(markChatOpen, [])
  const lead = useAtomValue(leadsToChatProvider)
  const [knownLead, setKnownLead] = useState(lead)
  if (lead !== knownLead) {
    setKnownLead(lead)
    setShowsThreads(false)
  }
  const sentFrom: SentFrom = useRef(undefined)
  const takeKeyboard = () => {
    if (store.get(desktopLayoutProvider)) (field ?? ownField).current?.focus({ preventScroll: true })
  }
  const toggleThreads = () => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    setShowsThreads(!showsThreads)
  }
  const showConversation = () => {
    setShowsThreads(false)
    // Below the list it takes none.
    requestAnimationFrame(takeKeyboard)
  }
  const threads = (
    <ChatHistoryPanel
      conversation={conversation}
      state={state}
      onChosen={showConversation}
      onClose={isWide ? () => setShowsThreads(false) : onClose}
    />
  )
  const content = (
    <ConversationFrame
      header={
        <Header
          {...{ conversation, state, isWide, hasCloseButton, takeKeyboard, onClose }}
          onToggleThreads={toggleThreads}
        />
      }
      composer={
        <QuickQaComposer
          conversation={conversation}
          state={state}
          field={field ?? ownField}
          takeKeyboard={takeKeyboard}
          isFirstField={takesKeyboard}
          sentFrom={sentFrom}
          onCollapsedTap={onCollapsedComposerTap}
        />
      }
    >
      <Messages {...{ conversation, state, sentFrom, takeKeyboard }} />
    </ConversationFrame>
  )
  if (isWide)
    return (
      <ThreadSidebarDrawer isOpen={showsThreads} onClosed={() => setShowsThreads(false)} drawer={threads}>
        {content}
      </ThreadSidebarDrawer>
    )
  return (
    <ConversationPageSheet
      isOpen={!showsThreads}
      leadsBack={!startsOnConversation}
      onChanged={(isOpen) => setShowsThreads(!isOpen)}
      below={threads}
    >
      {content}
    </ConversationPageSheet>
  )
}

interface MessagesProps {
  readonly conversation: ConversationViewModel
  readonly state: ConversationViewState
  readonly sentFrom: SentFrom
  readonly takeKeyboard: () => void
}

function Messages({ conversation, state, sentFrom, takeKeyboard }: MessagesProps) {
  const { conversationLoadFailed } = useTexts().notebookDetail
  const { status, threadId } = state
  if (status === 'failed') return <p className={styles.centred}>{conversationLoadFailed}</p>
  if (status === 'loading' || threadId === undefined)
    return (
      <div className={styles.centred} data-testid="agent-thread-content-loading">
        <Spinner size={20} />
      </div>
    )
  // Every chat has its own place and its own open cards.
  return <ConversationView key={threadId} {...{ conversation, state, threadId, sentFrom, takeKeyboard }} />
}

interface ConversationFrameProps {
  readonly header: ReactNode
  readonly composer: ReactNode
  readonly children: ReactNode
}

/** The messages go on below the header and the composer. */
function ConversationFrame({ header, composer, children }: ConversationFrameProps) {
  const bottom = useRef<HTMLDivElement>(null)
  const [composerHeight, setComposerHeight] = useState(100)
  useLayoutEffect(() => {
    const box = bottom.current
    if (!box) return
    const resizing = new ResizeObserver(() => setComposerHeight(box.offsetHeight))
    resizing.observe(box)
    return () => resizing.disconnect()
  }, [])
  return (
    <div className={styles.page} style={{ '--bottom-inset': `${composerHeight}px` } as CSSProperties}>
      {children}
      <div aria-hidden className={styles.fade} />
      {header}
      <div ref={bottom} className={styles.composer}>
        {composer}
      </div>
    </div>
  )
}

interface HeaderProps {
  readonly conversation: ConversationViewModel
  readonly state: ConversationViewState
  readonly isWide: boolean
  readonly hasCloseButton: boolean
  readonly takeKeyboard: () => void
  readonly onToggleThreads: () => void
  readonly onClose: () => void
}

function Header({
  conversation,
  state,
  isWide,
  hasCloseButton,
  takeKeyboard,
  onToggleThreads,
  onClose,
}: HeaderProps) {
  const {
    notebookDetail: texts,
    conversation: { returnToParent },
  } = useTexts()
  const { childLink, agentId } = state
  const startNewThread = () =>
    conversation.startNewThread().catch((error) => presentActionError(error, texts.conversationUnavailable))
  return (
    <header className={styles.header}>
      {childLink && (
        <CircleIconButton
          icon={ArrowLeft}
          background="transparent"
          tooltip={returnToParent}
          data-testid="agent-child-return-button"
          onPressed={() => conversation.chooseThread(childLink.parentThreadId)}
        />
      )}
      <CircleIconButton
        icon={isWide ? PanelLeft : ChevronDown}
        background="transparent"
        tooltip={texts.threadPickerTooltip}
        data-testid="agent-thread-sidebar-toggle-button"
        onPressed={onToggleThreads}
      />
      <div className={styles.title}>
        <ChatModelCapsule assistantId={agentId} onClosed={takeKeyboard} />
      </div>
      {hasCloseButton ? (
        <CircleIconButton
          icon={X}
          background="transparent"
          tooltip={currentTranslations().app.close}
          data-testid="vexlan-glass-popup-sheet-close"
          onPressed={onClose}
        />
      ) : (
        <GlassMenuButton
          icon={Ellipsis}
          label={currentTranslations().app.more}
          data-testid="conversation-menu"
          buttonAnchor="bottomRight"
          menuAnchor="topRight"
          onClosed={takeKeyboard}
          entries={[
            {
              id: 'conversation-new-chat',
              title: texts.threadNewTitle,
              icon: MessageCirclePlus,
              onSelected: startNewThread,
            },
            {
              id: 'conversation-close',
              title: currentTranslations().app.close,
              icon: X,
              onSelected: onClose,
            },
          ]}
        />
      )}
    </header>
  )
}

function useIsWide(): boolean {
  const [isWide, setIsWide] = useState(() => innerWidth >= wideFrom)
  useLayoutEffect(() => {
    const measure = () => setIsWide(innerWidth >= wideFrom)
    addEventListener('resize', measure)
    return () => removeEventListener('resize', measure)
  }, [])
  return isWide
}
