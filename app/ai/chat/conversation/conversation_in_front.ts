import { atom } from 'jotai'
import { ConversationTarget } from '../../../../protocol/agent_threads.ts'
import { activeWindowProvider } from '../../../browser/workspace/workspace.ts'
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

onPrivateSessionEnd(async () => {
  await agentThreadRepository.forgetPrivate()
  store.set(privateChats, newPrivateChats())
})
