import { useAtomValue } from 'jotai'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { agentSettingsProvider } from '../configuration/ai_settings.ts'
import type { ProviderWizard } from './provider_wizard.ts'
import styles from './ReviewStep.module.css'
import { SelectedModels } from './SelectedModels.tsx'
import { WizardBackButton } from './WizardBackButton.tsx'

/** What is about to be stored. */
export function ReviewStep({ wizard }: { readonly wizard: ProviderWizard }) {
  const texts = useTexts().agentSettings
  const isBusy = useAtomValue(agentSettingsProvider)?.busy ?? false
  return (
    <>
      <ProviderName wizard={wizard} />
      <SelectedModels wizard={wizard} canChange={!isBusy} />
      <GlassActionButton
        label={isBusy ? texts.testConnectionTesting : texts.connectionWizard.save}
        width="100%"
        background="var(--action)"
        onPressed={isBusy ? undefined : () => void wizard.save()}
        data-testid="agent-provider-save"
      />
      <WizardBackButton wizard={wizard} />
    </>
  )
}

interface CompletedStepProps {
  readonly wizard: ProviderWizard
  readonly onFinish: (opensAssistants: boolean) => void
}

/** What has been stored, and where to go from there. */
export function CompletedStep({ wizard, onFinish }: CompletedStepProps) {
  const texts = useTexts().agentSettings
  return (
    <>
      <ProviderName wizard={wizard} />
      <SelectedModels wizard={wizard} canChange={false} />
      <GlassActionButton
        label={texts.wizardFinish}
        width="100%"
        background="var(--action)"
        onPressed={() => onFinish(false)}
        data-testid="agent-provider-done"
      />
      <GlassActionButton
        label={texts.agentSection}
        width="100%"
        onPressed={() => onFinish(true)}
        data-testid="agent-provider-configure-agents"
      />
    </>
  )
}

function ProviderName({ wizard }: { readonly wizard: ProviderWizard }) {
  return <h2 className={styles.name}>{useAtomValue(wizard.connection).name.trim()}</h2>
}
