import type { AgentModelConfig, AgentProviderConfig } from '../../../../protocol/agent_config.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { aiSettings } from '../configuration/ai_settings.ts'
import { presentSaveOutcome } from '../configuration/present_outcome.ts'
import {
  confirmDeleteConfiguration,
  modelRemovalText,
  providerRemovalText,
} from '../configuration/removal.tsx'
import { openModelEditor } from '../models/ModelEditor.tsx'
import { openProviderWizard } from '../wizard/open_wizard.tsx'

export function editProvider({ builtIn: _, ...existing }: AgentProviderConfig): Promise<void> {
  return openProviderWizard({ existing, removalImpact: providerRemovalText(existing.id) })
}

/** Asks first. */
export async function deleteProvider({ id, name }: AgentProviderConfig): Promise<void> {
  if (!(await confirmDeleteConfiguration(name, providerRemovalText(id)))) return
  presentSaveOutcome(
    await aiSettings.removeProvider(id),
    currentTranslations().agentSettings.deleteProviderFailed,
  )
}

export function editModel(model: AgentModelConfig): Promise<void> {
  return openModelEditor({ model, removalImpact: modelRemovalText(model.id) })
}

/** Asks first. */
export async function deleteModel({ id, displayName }: AgentModelConfig): Promise<void> {
  if (!(await confirmDeleteConfiguration(displayName, modelRemovalText(id)))) return
  presentSaveOutcome(await aiSettings.removeModel(id), currentTranslations().agentSettings.deleteModelFailed)
}
