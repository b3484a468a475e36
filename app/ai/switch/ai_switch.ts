import { currentTranslations } from '../../l10n/l10n.ts'
import { StateError } from '../../platform/state_error.ts'
import { store } from '../../platform/store.ts'
import { preferenceProvider, savePreference } from '../../settings/preferences/preference_store.ts'

/** Whether the person wants AI at all. Everything that shows or asks a model goes by it. */
export const aiAgentAvailable = preferenceProvider('browser-ai-enabled')

/** Call it first in whatever asks a model. The core refuses too; this says why in the person's language. */
export function ensureAiEnabled(): void {
  if (!store.get(aiAgentAvailable))
    throw new StateError(currentTranslations().settings.fields.disableAi.disabledMessage)
}

export function setAiEnabled(isEnabled: boolean) {
  return savePreference('browser-ai-enabled', isEnabled)
}
