import { useAtomValue } from 'jotai'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { agentSettingsProvider } from '../configuration/ai_settings.ts'
import type { ProviderWizard } from './provider_wizard.ts'

export function WizardBackButton({ wizard }: { readonly wizard: ProviderWizard }) {
  const isBusy = useAtomValue(agentSettingsProvider)?.busy
  return (
    <GlassActionButton
      label={useTexts().agentSettings.connectionWizard.back}
      width="100%"
      onPressed={isBusy ? undefined : () => wizard.goBack()}
      data-testid="agent-provider-back"
    />
  )
}
