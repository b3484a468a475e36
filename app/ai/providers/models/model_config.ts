import type { AgentModelConfig, DiscoveredModel } from '../../../../protocol/agent_config.ts'

/** The name of a model in a list. */
export function modelLabel({ displayName, id }: DiscoveredModel): string {
  return displayName.trim() || id
}

/** One that nothing is known of may well be. */
export function isForChat({ specification }: DiscoveredModel): boolean {
  return specification?.kind !== 'unsupported'
}

/** How a model is configured that the person has changed nothing of. */
export function modelConfigFromDiscovered(
  model: DiscoveredModel,
  providerId: string,
  kept: Partial<Pick<AgentModelConfig, 'id' | 'displayName' | 'temperature'>> = {},
): AgentModelConfig {
  const { specification } = model
  return {
    id: `${providerId}:${model.id}`,
    displayName: model.displayName,
    temperature: undefined,
    ...kept,
    providerId,
    providerModel: model.id,
    contextWindow: model.contextWindow,
    maxInputTokens: model.maxInputTokens ?? specification?.maxInputTokens,
    maxOutputTokens: model.maxOutputTokens ?? specification?.maxOutputTokens,
    capabilities: specification?.capabilities ?? { entries: [] },
  }
}
