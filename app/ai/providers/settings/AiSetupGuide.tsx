import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { markAgentSetupCompleted } from '../configuration/agent_setup.ts'
import { openProviderWizard } from '../wizard/open_wizard.tsx'
import { ProviderTemplateList } from '../wizard/ProviderTemplateList.tsx'
import styles from './AiSetupGuide.module.css'

/** For whoever has never connected a provider. */
export function AiSetupGuide() {
  const texts = useTexts().agentSettings
  return (
    <div className={styles.guide}>
      <h2>{texts.wizardTitle}</h2>
      <ProviderTemplateList onChosen={(template) => void openProviderWizard({ template })} />
      <GlassActionButton
        label={texts.wizardSkip}
        background="transparent"
        contentColour="var(--secondary-foreground)"
        onPressed={() => void markAgentSetupCompleted()}
        data-testid="agent-setup-wizard-skip"
      />
    </div>
  )
}
