import type { AgentModelConfig } from '../../../../protocol/agent_config.ts'
import { showGlassConfirmDialog } from '../../../design/overlays/glass_alert.tsx'
import { currentTranslations, pair } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { agentSettingsProvider } from './ai_settings.ts'
import styles from './removal.module.css'

/** What becomes of the assistants that use the model. None where none does. */
export function modelRemovalText(modelId: string): string | undefined {
  const { agentCount, leavesNone } = countUsers(({ id }) => id === modelId)
  if (agentCount === 0) return undefined
  if (leavesNone)
    return pair(`${agentCount} 个智能体将没有模型可用`, `${agentCount} agents will have no model`)
  return currentTranslations().agentSettings.deleteModelImpact({ agentCount })
}

/** The same for a provider with all its models. */
export function providerRemovalText(provider: string): string | undefined {
  const { modelCount, agentCount, leavesNone } = countUsers(({ providerId }) => providerId === provider)
  if (modelCount === 0) return undefined
  if (leavesNone && agentCount > 0)
    return pair(
      `将删除其下 ${modelCount} 个模型，${agentCount} 个智能体将没有模型可用`,
      `${modelCount} models will be deleted; ${agentCount} agents will have no model`,
    )
  return currentTranslations().agentSettings.deleteProviderImpact({ modelCount, agentCount })
}

function countUsers(isRemoved: (model: AgentModelConfig) => boolean) {
  const { models = [], assistants = [] } = store.get(agentSettingsProvider) ?? {}
  const removed = models.filter(isRemoved)
  return {
    modelCount: removed.length,
    agentCount: assistants.filter(({ modelId }) => removed.some(({ id }) => id === modelId)).length,
    leavesNone: removed.length === models.length,
  }
}

/** True only when the person wants it gone. */
export function confirmDeleteConfiguration(name: string, impact: string | undefined): Promise<boolean> {
  return showGlassConfirmDialog(() => {
    const texts = currentTranslations().agentSettings
    return {
      title: texts.deleteConfig,
      message: (
        <div className={styles.removed}>
          <span>{name}</span>
          {impact && <span className={styles.impact}>{impact}</span>}
        </div>
      ),
      cancel: { label: texts.cancel },
      confirm: { label: texts.delete, isDestructive: true, testId: 'agent-settings-delete-confirm' },
    }
  })
}
