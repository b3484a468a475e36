import { atom } from 'jotai'
import { ConversationTarget } from '../../../../protocol/agent_threads.ts'
import { activeWindowProvider, workspaceGraphProvider } from '../../../browser/workspace/workspace.ts'
import { store } from '../../../platform/store.ts'
import { onPrivateSessionEnd } from '../../../webview/partitions.ts'
import { agentThreadRepository } from './agent_thread_repository.ts'
import { ConversationViewModel } from './conversation_view_model.ts'

export const ordinaryChats = new ConversationViewModel(ConversationTarget.of.global())
const newPrivateChats = () => new ConversationViewModel(ConversationTarget.of.privateWindows())
const privateChats = atom(newPrivateChats())

/** The chats that can be asked from everywhere in the browser. Private windows have their own. */
export const conversationInFrontProvider = atom((get) =>
  get(activeWindowProvider)?.settings.incognito ? get(privateChats) : ordinaryChats,
)

async function forgetPrivateChats(): Promise<void> {
  await agentThreadRepository.forgetPrivate()
  store.set(privateChats, newPrivateChats())
}
onPrivateSessionEnd(forgetPrivateChats)

/** Whoever asks in the overview of a private window without a tab has no session that could end. */
const isPrivateProvider = atom((get) => get(activeWindowProvider)?.settings.incognito ?? false)
store.sub(isPrivateProvider, () => {
  const { windows } = store.get(workspaceGraphProvider)
  const hasTabs = windows.some(({ settings, tabIds }) => settings.incognito && tabIds.length > 0)
  if (!store.get(isPrivateProvider) && !hasTabs) void forgetPrivateChats()
})
