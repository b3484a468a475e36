import type { AgentAssistantConfig, AgentModelConfig } from '../../../../protocol/agent_config.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'

/** "Uses" and the model's name. One that isn't there any more is told by its id. */
export function modelUseText({ modelId }: AgentAssistantConfig, models: readonly AgentModelConfig[]): string {
  const texts = currentTranslations().agentSettings
  if (modelId === '') return texts.notSet
  const modelName = models.find(({ id }) => id === modelId)?.displayName ?? modelId
  return texts.agentSubtitle({ modelName })
}
