import {
  type AgentThreadsNews,
  ConversationTarget,
  followAgentThreads,
} from '../../../../protocol/agent_threads.ts'
import { refreshBookmarks } from '../../../browser/bookmarks/bookmark_store.ts'
import { restoreWorkspace } from '../../../browser/workspace/workspace.ts'
import { listenCore } from '../../../core_bridge/runtime/core_link.ts'
import { keepListening } from '../../../core_bridge/runtime/keep_listening.ts'
import { nativeCoreService } from '../../../core_bridge/runtime/native_core_service.ts'

type Listener = { readonly target: ConversationTarget; readonly hear: () => void }

const listeners = new Set<Listener>()
let isListening = false

/** Also by a run that nobody watches. The answer ends it. */
export function onCatalogChange(target: ConversationTarget, hear: () => void): () => void {
  const listener = { target, hear }
  listeners.add(listener)
  listenToThreads()
  return () => void listeners.delete(listener)
}

/** For whoever has changed chats past the core's news. */
export function readCatalogsAgain(): void {
  for (const { hear } of listeners) hear()
}

type TaskEnd = Extract<AgentThreadsNews, { readonly tag: 'taskEnded' }>
let hearTaskEnd: (end: TaskEnd) => void = () => {}

export function onTaskEnd(hear: typeof hearTaskEnd): void {
  hearTaskEnd = hear
}

/** For good: what an assistant does to bookmarks and tabs is seen at once, with its chat open or not. */
export function listenToThreads(): void {
  if (isListening) return
  isListening = true
  keepListening<AgentThreadsNews>('agent_threads_watch', {
    listen: async (heard) => {
      await nativeCoreService.ensureInitialized()
      return listenCore(followAgentThreads, {}, heard)
    },
    onItem: take,
  })
}

function take(news: AgentThreadsNews): void {
  if (news.tag === 'catalog') {
    for (const { target, hear } of listeners) if (ConversationTarget.equal(target, news.target)) hear()
  } else if (news.tag === 'taskEnded') hearTaskEnd(news)
  else if (news.change.tag === 'bookmark') void refreshBookmarks()
  else void restoreWorkspace()
}
