import type { AgentThreadCatalogEntry } from '../../../../protocol/agent_threads.ts'
import { findByWords } from '../../../../protocol/find_by_words.ts'
import { startOfDay } from '../../../browser/history/history_days.ts'

type ConversationHistoryPeriod = 'today' | 'yesterday' | 'week' | 'month' | 'earlier'

export interface ChatHistoryGroup {
  readonly period: ConversationHistoryPeriod
  /** Of the group's chats. Earlier ones have a group for every month. */
  readonly monthStart: Date
  readonly entries: readonly AgentThreadCatalogEntry[]
}

/** The latest first. */
export function groupConversationHistory(
  threads: readonly AgentThreadCatalogEntry[],
  now: Date,
  searched = '',
): ChatHistoryGroup[] {
  const shown = findByWords(threads, searched, ({ title }) => [title]).toSorted(
    (one, other) => other.updatedAtMs - one.updatedAtMs || (one.threadId < other.threadId ? -1 : 1),
  )
  const groups = Map.groupBy(shown, ({ updatedAtMs }) => {
    const period = periodOf(new Date(updatedAtMs), now)
    return period === 'earlier' ? monthStartOf(updatedAtMs).getTime() : period
  })
  return [...groups.values()].map((entries) => {
    const updatedAtMs = entries[0]?.updatedAtMs ?? 0
    return { period: periodOf(new Date(updatedAtMs), now), monthStart: monthStartOf(updatedAtMs), entries }
  })
}

export function firstChats(groups: readonly ChatHistoryGroup[], count: number): ChatHistoryGroup[] {
  let left = count
  return groups.flatMap((group) => {
    const entries = group.entries.slice(0, left)
    left -= entries.length
    return entries.length > 0 ? [{ ...group, entries }] : []
  })
}

function monthStartOf(timeMs: number): Date {
  const time = new Date(timeMs)
  return new Date(time.getFullYear(), time.getMonth(), 1)
}

/** By the calendar; what lies ahead counts as today. */
function periodOf(time: Date, now: Date): ConversationHistoryPeriod {
  const since = (daysAgo: number) => time >= startOfDay(now, -daysAgo)
  if (since(0)) return 'today'
  if (since(1)) return 'yesterday'
  if (since(6)) return 'week'
  return since(29) ? 'month' : 'earlier'
}
