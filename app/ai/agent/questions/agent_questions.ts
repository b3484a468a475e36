/** What assistants want to know of the person before they go on. */
import { atom } from 'jotai'
import {
  type AgentQuestion,
  answerAgentQuestion,
  followAgentQuestions,
} from '../../../../protocol/agent_questions.ts'
import { listenCore } from '../../../core_bridge/runtime/core_link.ts'
import { keepListening } from '../../../core_bridge/runtime/keep_listening.ts'
import { nativeCoreService } from '../../../core_bridge/runtime/native_core_service.ts'
import { runWorkspaceAction } from '../../../core_bridge/workspace/workspace_action.ts'
import { store } from '../../../platform/store.ts'

const open = atom<readonly AgentQuestion[]>([])
export const agentQuestionsProvider = atom((get) => get(open))

/** Once for a window. */
export function beginToHearQuestions(): void {
  keepListening<readonly AgentQuestion[]>('agent_questions_watch', {
    scope: 'AgentWorkspace',
    listen: async (listener) => {
      await nativeCoreService.ensureInitialized()
      return listenCore(followAgentQuestions, {}, listener)
    },
    onItem: (questions) => store.set(open, questions),
    // Their runs have ended with the core.
    onLost: () => store.set(open, []),
  })
}

export function answerQuestion(id: string, isAllowed: boolean) {
  return runWorkspaceAction('agentQuestions.answer', answerAgentQuestion, () => ({ id, isAllowed }))
}

/** The questions that somebody can see on a screen, by how often. */
const seen = atom<ReadonlyMap<string, number>>(new Map())
export const seenQuestionsProvider = atom((get) => get(seen))

export function markSeen(id: string): () => void {
  const change = (difference: 1 | -1) => {
    const counts = new Map(store.get(seen))
    const count = (counts.get(id) ?? 0) + difference
    if (count > 0) counts.set(id, count)
    else counts.delete(id)
    store.set(seen, counts)
  }
  change(1)
  return () => change(-1)
}

/** Those whose tab the person has been in since: most likely they have done there what was up to them. */
const visited = atom<ReadonlySet<string>>(new Set<string>())
export const visitedQuestionsProvider = atom((get) => get(visited))

export function markVisited(id: string): void {
  store.set(visited, (ids) => new Set([...ids, id]))
}
