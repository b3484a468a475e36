import {
  type AgentToolOperation,
  AgentToolOperationState,
  AgentToolRequest,
  AgentToolResponse,
} from '../../../protocol/agent_tools.ts'
import type { ModelAnswerPart } from '../providers/ask_model.ts'
import { parsed } from './model_turn.ts'

interface Found {
  readonly url: string
  readonly title?: string | undefined
}

/** Searches that the provider does by itself, shown like our own. Each tells of them in another way. */
export class HostedSearch {
  readonly #show: (id: string, operation: AgentToolOperation) => void
  readonly #found = new Map<string, Found>()
  #step: { readonly id: string; query: string } | undefined

  constructor(show: (id: string, operation: AgentToolOperation) => void) {
    this.#show = show
  }

  take(part: ModelAnswerPart): void {
    if (part.type === 'tool-call' && part.providerExecuted) {
      this.end()
      this.#begin(queryIn(parsed(part.input)))
    }
    if (part.type === 'tool-result') {
      const result = part.result as { action?: unknown; sources?: unknown }
      if (this.#step) this.#step.query ||= queryIn(result.action)
      const pages = Array.isArray(part.result) ? part.result : result.sources
      if (Array.isArray(pages)) for (const page of pages as Partial<Found>[]) this.#add(page)
    }
    if (part.type === 'source' && part.sourceType === 'url') this.#add(part)
  }

  /** Sources may come with the words that rest on them, long after the search. */
  end(): void {
    if (!this.#step && this.#found.size === 0) return
    if (!this.#step) this.#begin('')
    const results = [...this.#found.values()].map(({ url, title }) => ({ url, title }))
    const response = AgentToolResponse.of.webSearch({ field0: { results, total: results.length } })
    this.#tell((request) => AgentToolOperationState.of.succeeded({ request, response }))
    this.#step = undefined
    this.#found.clear()
  }

  #begin(query: string): void {
    this.#step = { id: crypto.randomUUID(), query }
    this.#tell((request) => AgentToolOperationState.of.started({ request }))
  }

  #add({ url, title }: Partial<Found>): void {
    if (typeof url === 'string' && !this.#found.has(url))
      this.#found.set(url, { url, title: typeof title === 'string' ? title : undefined })
  }

  #tell(stateOf: (request: AgentToolRequest) => AgentToolOperation['state']): void {
    if (!this.#step) return
    const { id, query } = this.#step
    const state = stateOf(AgentToolRequest.of.webSearch({ field0: { query } }))
    this.#show(id, { toolCallId: id, toolName: 'webSearch', kind: 'webSearch', state })
  }
}

function queryIn(value: unknown): string {
  const { query, queries } = (value ?? {}) as { query?: unknown; queries?: unknown }
  if (typeof query === 'string') return query
  return Array.isArray(queries) ? queries.join(', ') : ''
}
