import { z } from 'zod'
import { withoutTokens } from '../../protocol/address_tokens.ts'
import { AgentToolRequest, AgentToolResponse } from '../../protocol/agent_tools.ts'
import type { NativeHistoryEntry } from '../../protocol/history.ts'
import { noteOwnData } from '../ai/agent/sites_of_task.ts'
import { declareTool, foreignText, type ToolCall, type ToolResult } from '../ai/runner/agent_tool.ts'
import { recentVisits, searchVisits } from './history.ts'

const portion = {
  limit: z.int().min(1).max(200).default(50),
  start: z.int().min(0).default(0).describe('How many of the newest to leave out'),
}

declareTool({
  name: 'historyList',
  kind: 'historyList',
  description: 'The pages that the person has visited, the newest first.',
  input: z.object(portion),
  request: ({ limit }) => AgentToolRequest.of.historyList({ field0: { limit } }),
  isReading: true,
  isOffered: ({ isPrivate }) => !isPrivate,
  run: async ({ limit, start }, call) =>
    tell('historyList', recentVisits(call.core.db(), limit, start), call),
})

declareTool({
  name: 'historySearch',
  kind: 'historySearch',
  description:
    'Finds pages that the person has visited. Every word must stand in the title or the address: try single words, also in other languages.',
  input: z.object({ query: z.string().trim().min(1), ...portion }),
  request: ({ query, limit }) => AgentToolRequest.of.historySearch({ field0: { query, limit } }),
  isReading: true,
  isOffered: ({ isPrivate }) => !isPrivate,
  run: async ({ query, limit, start }, call) =>
    tell('historySearch', searchVisits(call.core.db(), query, limit, start), call),
})

function tell(
  kind: 'historyList' | 'historySearch',
  found: readonly NativeHistoryEntry[],
  call: ToolCall,
): ToolResult {
  noteOwnData(call)
  const entries = found.map(({ id, url, title, visitedAt }) => {
    return { id, url, title, visitedAtMs: Math.round(visitedAt.value / 1000) }
  })
  const lines = entries.map(
    ({ url, title, visitedAtMs }) => `${localTime(visitedAtMs)} ${title}\n${withoutTokens(url)}`,
  )
  return {
    output: entries.length === 0 ? 'Nothing was found.' : foreignText('the history', lines.join('\n')),
    response: AgentToolResponse.of[kind]({ field0: { entries } }),
    activities: [{ kind: 'searchHistory', count: entries.length }],
  }
}

/** The person's own, as they would say it. */
function localTime(ms: number): string {
  return new Date(ms).toLocaleString('sv', { dateStyle: 'short', timeStyle: 'short' })
}
