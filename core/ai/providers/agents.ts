import type { ConversationTarget } from '../../../protocol/agent_threads.ts'
import type { ToolCall } from '../runner/agent_tool.ts'

/** An assistant of the browser. The feature that brings one declares it. */
export interface AgentDeclaration {
  readonly id: string
  readonly name: string
  /** What it is told before everything else. */
  readonly instructions: string
  /** What it is told besides, unless it is asked in a private window: there it sees neither pages nor tabs. */
  readonly instructionsForPages?: string
  /** By name. Those that nobody has declared it does without. */
  readonly tools: readonly string[]
  /** After so many answers it goes round in circles. */
  readonly mostTurns?: number
  /** The tab that it sees, and no other, as long as it shows this host. */
  readonly onlyPage?: (call: ToolCall) => { readonly tabId: string; readonly host: string }
  /** Which new conversations are its own. The rest is the general assistant's. */
  readonly answers?: (target: ConversationTarget, title: string) => boolean
}

export const generalAgentId = 'assistant'

const agents: AgentDeclaration[] = []

export function declareAgent(agent: AgentDeclaration): void {
  // It stands first wherever a person sees them.
  if (agent.id === generalAgentId) agents.unshift(agent)
  else agents.push(agent)
}

export function declaredAgents(): readonly AgentDeclaration[] {
  return agents
}

export function agentFor(target: ConversationTarget, title: string): string {
  return agents.findLast(({ answers }) => answers?.(target, title))?.id ?? generalAgentId
}
