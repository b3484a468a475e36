import type { ConversationTarget } from '../../../protocol/agent_threads.ts'

/** An assistant of the browser. The feature that brings one declares it. */
export interface AgentDeclaration {
  readonly id: string
  readonly name: string
  /** What it is told before everything else. */
  readonly instructions: string
  /** By name. Those that nobody has declared it does without. */
  readonly tools: readonly string[]
  /** Which new conversations are its own. The rest is the general assistant's. */
  readonly answers?: (target: ConversationTarget) => boolean
}

export const generalAgentId = 'assistant'

const agents: AgentDeclaration[] = []

export function declareAgent(agent: AgentDeclaration): void {
  agents.push(agent)
}

export function declaredAgents(): readonly AgentDeclaration[] {
  return agents
}

export function agentFor(target: ConversationTarget): string {
  return agents.findLast(({ answers }) => answers?.(target))?.id ?? generalAgentId
}
