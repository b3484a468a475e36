/** An assistant of the browser. The feature that brings one adds it here. */
export interface AgentDeclaration {
  readonly id: string
  readonly name: string
}

const agents: AgentDeclaration[] = [{ id: 'assistant', name: 'Vexlan' }]

export function declareAgent(agent: AgentDeclaration): void {
  agents.push(agent)
}

export function declaredAgents(): readonly AgentDeclaration[] {
  return agents
}
