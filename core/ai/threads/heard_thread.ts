import assert from 'node:assert/strict'
import type { AgentThreadNews } from '../../../protocol/agent_threads.ts'
import type { AgentToolOperation } from '../../../protocol/agent_tools.ts'

/** For tests: what they put into a thread, and what a window makes of all it hears. */

export function message(role: 'user' | 'assistant', content: string) {
  const stopReason = role === 'user' ? undefined : ('endTurn' as const)
  return { union: 'AgentThreadItemView', tag: 'message', turnId: 't', role, content, stopReason } as const
}

const toolText = ({ toolName, state }: AgentToolOperation) =>
  `${toolName} ${state.tag}${state.tag === 'failed' ? `: ${state.error}` : ''}`

/** The thread as a window has it that heard all this. */
export function shown(news: readonly AgentThreadNews[]): string[] {
  const entries = new Map<string, { position: number; text: string }>()
  for (const each of news) {
    if (each.tag !== 'changes') {
      const entry = entries.get(each.itemId)
      assert.ok(entry, `${each.itemId} is not there yet`)
      if (each.tag === 'text') entry.text += each.text
      continue
    }
    const { isAnew, entries: changed, removedIds } = each.changes
    if (isAnew) entries.clear()
    for (const id of removedIds) entries.delete(id)
    for (const { position, item } of changed) {
      const text =
        item.tag === 'message'
          ? item.content
          : item.tag === 'failure'
            ? item.failure.code
            : toolText(item.operation)
      entries.set(item.id, { position, text })
    }
  }
  return [...entries.values()].sort((one, other) => one.position - other.position).map(({ text }) => text)
}
