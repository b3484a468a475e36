import type { AgentAssistantConfig, AgentModelConfig } from '../../../../protocol/agent_config.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import type { AiSettingsState } from '../configuration/ai_settings.ts'

/** "Uses" and the model's name. One that isn't there any more is told by its id. */
export function modelUseText({ modelId }: AgentAssistantConfig, models: readonly AgentModelConfig[]): string {
  const texts = currentTranslations().agentSettings
  if (modelId === '') return texts.notSet
  const modelName = models.find(({ id }) => id === modelId)?.displayName ?? modelId
  return texts.agentSubtitle({ modelName })
}

/** Two providers may have a model of the same name. */
export function modelOptions({ models, providers }: Pick<AiSettingsState, 'models' | 'providers'>) {
  return models.map(({ id, displayName, providerId }) => {
    const isAlone = models.every((model) => model.id === id || model.displayName !== displayName)
    const providerName = providers.find((provider) => provider.id === providerId)?.name
    return { value: id, label: isAlone ? displayName : `${displayName} · ${providerName}` }
  })
}
