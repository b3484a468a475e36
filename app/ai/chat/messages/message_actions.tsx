import { ClipboardCopy, Copy, Pencil, RotateCcw, Trash2 } from 'lucide-react'
import { copiedHtml } from '../../../design/markdown/copied_html.ts'
import { markedHtml, markedText } from '../../../design/markdown/marked_text.ts'
import type { MenuEntry } from '../../../design/menus/menu_entry.ts'
import { presentActionError } from '../../../design/overlays/action_errors.ts'
import { showGlassSheet } from '../../../design/overlays/GlassPopupSheet.tsx'
import { showGlassConfirmDialog } from '../../../design/overlays/glass_alert.tsx'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import type { ConversationViewModel } from '../conversation/conversation_view_model.ts'
import { MessageContentEditor } from './MessageContentEditor.tsx'
import type { MessageItem } from './timeline.ts'

const texts = () => currentTranslations().conversation
/** Also of one that was cut: it can be had again. */
const endsOfAnswers: ReadonlySet<string> = new Set(['endTurn', 'maxTokens', 'contentFilter'])

/** What can be done with a message. While the chat answers, it can only be copied. */
export function messageActions(conversation: ConversationViewModel, message: MessageItem): MenuEntry[] {
  const isQuestion = message.role === 'user'
  const isFree = conversation.thread?.isBusy === false && !conversation.isChild
  const canRetry = isFree && (isQuestion || endsOfAnswers.has(message.stopReason ?? ''))
  // Whoever has marked some words means those.
  const copied = selectionWithin(message) ?? wholeText(message)
  return [
    copied.text !== '' && {
      id: 'conversation-copy',
      title: texts().copy,
      icon: ClipboardCopy,
      onSelected: () => copy(copied),
    },
    canRetry && {
      id: 'conversation-retry',
      title: texts().retry,
      icon: RotateCcw,
      onSelected: () => conversation.retry(message.executionId),
    },
    isFree &&
      isQuestion && {
        id: 'conversation-edit',
        title: texts().editUser,
        icon: Pencil,
        onSelected: () => edit(conversation, message),
      },
    isFree &&
      isQuestion && {
        id: 'conversation-delete',
        title: texts().deleteMessage,
        icon: Trash2,
        destructive: true,
        onSelected: () => deleteMessage(conversation, message),
      },
  ].filter((entry) => entry !== false)
}

interface Copied {
  readonly text: string
  readonly html: string
}

const rowOf = ({ id }: MessageItem) => document.querySelector(`[data-row="${CSS.escape(id)}"]`)

function selectionWithin(message: MessageItem): Copied | undefined {
  const selection = getSelection()
  const row = rowOf(message)
  const isWithin = row?.contains(selection?.anchorNode ?? null) && row.contains(selection?.focusNode ?? null)
  const text = isWithin ? markedText().trim() : ''
  return text === '' ? undefined : { text, html: markedHtml() }
}

/** As it was written for editors of Markdown, and as it is shown for all others. */
function wholeText(message: MessageItem): Copied {
  const shown = rowOf(message)?.querySelector('[data-markdown]')
  const range = new Range()
  if (shown) range.selectNodeContents(shown)
  return { text: message.content.trim(), html: shown ? copiedHtml(range) : '' }
}

async function copy({ text, html }: Copied): Promise<void> {
  await navigator.clipboard.write([
    new ClipboardItem({ 'text/plain': text, ...(html !== '' && { 'text/html': html }) }),
  ])
  showBrowserToast(Copy, texts().copied)
}

async function edit(conversation: ConversationViewModel, { id, content }: MessageItem): Promise<void> {
  await showGlassSheet(() => ({
    title: texts().editUser,
    children: (
      <MessageContentEditor initialText={content} onSave={(text) => conversation.editUserMessage(id, text)} />
    ),
  }))
}

async function deleteMessage(conversation: ConversationViewModel, { id }: MessageItem): Promise<void> {
  const isConfirmed = await showGlassConfirmDialog(() => ({
    title: texts().deleteMessage,
    message: texts().deleteUserMessageHint,
    confirm: { label: texts().deleteMessage, isDestructive: true, testId: 'conversation-delete-confirm' },
  }))
  if (!isConfirmed) return
  const result = await conversation.deleteUserMessage(id)
  if (result.outcome === 'failure') await presentActionError(result.error, texts().deleteFailed)
}
