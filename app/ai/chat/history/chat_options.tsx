import { Pencil, Trash2 } from 'lucide-react'
import type { AgentThreadCatalogEntry } from '../../../../protocol/agent_threads.ts'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { TitleEditorSheet } from '../../../design/form/TitleEditorSheet.tsx'
import { GroupedSection } from '../../../design/lists/GroupedSection.tsx'
import { NameLines } from '../../../design/lists/NameLines.tsx'
import { SettingsRow } from '../../../design/lists/SettingsRow.tsx'
import { presentActionError } from '../../../design/overlays/action_errors.ts'
import { showGlassSheet } from '../../../design/overlays/GlassPopupSheet.tsx'
import { showGlassConfirmDialog } from '../../../design/overlays/glass_alert.tsx'
import { useDismissEnclosingSheet } from '../../../design/overlays/sheet_scope.ts'
import { dateFormat } from '../../../l10n/date_format.ts'
import { appLocaleProvider, currentTranslations, pair, useTexts } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import type { ConversationViewModel } from '../conversation/conversation_view_model.ts'
import styles from './chat_options.module.css'
import { ThreadAvatar } from './ThreadAvatar.tsx'

type Thread = AgentThreadCatalogEntry
type ChatOption = 'rename' | 'delete'

const longestTitle = 120
const texts = () => currentTranslations().notebookDetail

/** Gives a chat another name, or takes it from the list. */
export async function showChatOptions(conversation: ConversationViewModel, thread: Thread): Promise<void> {
  const option = await showGlassSheet<ChatOption>(() => ({
    label: texts().threadMenu,
    children: <ChatOptions thread={thread} />,
  }))
  if (option === 'rename') await rename(conversation, thread)
  if (option === 'delete') await remove(conversation, thread)
}

function ChatOptions({ thread }: { readonly thread: Thread }) {
  const { chat, notebookDetail } = useTexts()
  const dismiss = useDismissEnclosingSheet()
  const updated = dateFormat(store.get(appLocaleProvider), { dateStyle: 'long' }).format(thread.updatedAtMs)
  return (
    <div className={styles.options}>
      <header className={styles.head}>
        <ThreadAvatar title={thread.title} />
        <NameLines name={thread.title} detail={updated} />
      </header>
      <GroupedSection>
        <SettingsRow
          title={notebookDetail.threadRename}
          subtitle={chat.history.renameDescription}
          leading={<Pencil aria-hidden size={20} />}
          onTap={() => void dismiss('rename' satisfies ChatOption)}
          data-testid="agent-thread-rename"
        />
      </GroupedSection>
      <GlassActionButton
        icon={Trash2}
        label={notebookDetail.threadDelete}
        width="100%"
        height={52}
        cornerRadius={20}
        contentColour="var(--danger-text)"
        data-testid="agent-thread-delete"
        onPressed={() => void dismiss('delete' satisfies ChatOption)}
      />
    </div>
  )
}

async function rename(conversation: ConversationViewModel, { threadId, title }: Thread): Promise<void> {
  await showGlassSheet(() => ({
    label: texts().threadRenameTitle,
    children: (
      <TitleEditorSheet
        title={texts().threadRenameTitle}
        description={currentTranslations().chat.history.renameDescription}
        label={texts().threadRenameHint}
        initialText={title}
        saveLabel={currentTranslations().settingsFields.save}
        leading={<ThreadAvatar title={title} />}
        maxLength={longestTitle}
        keyPrefix="conversation-title-editor"
        onSave={(name) => void save(conversation, threadId, name)}
      />
    ),
  }))
}

async function save(conversation: ConversationViewModel, threadId: string, name: string): Promise<void> {
  const result = await conversation.renameThread(threadId, name)
  if (result.outcome === 'failure') await presentActionError(result.error, texts().threadRenameTitle)
}

async function remove(conversation: ConversationViewModel, { threadId, title }: Thread): Promise<void> {
  const isConfirmed = await showGlassConfirmDialog(() => ({
    title: texts().threadDeleteTitle,
    // Not every chat belongs to a notebook.
    message: pair(
      `确定从聊天列表移除「${title}」吗？已有对话记录仍会保留。`,
      `Remove "${title}" from the chat list? Existing conversation records will be kept.`,
    ),
    confirm: { label: texts().threadDelete, isDestructive: true, testId: 'agent-thread-delete-confirm' },
  }))
  if (!isConfirmed) return
  const result = await conversation.deleteThread(threadId)
  if (result.outcome === 'failure') await presentActionError(result.error, texts().threadDeleteTitle)
}
