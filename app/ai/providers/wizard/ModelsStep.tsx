import { useAtomValue } from 'jotai'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import { DiscoveryPanel } from './DiscoveryPanel.tsx'
import { ManualModel } from './ManualModel.tsx'
import styles from './ModelsStep.module.css'
import type { ProviderWizard } from './provider_wizard.ts'
import { WizardBackButton } from './WizardBackButton.tsx'

/** Which of the provider's models the person wants. */
export function ModelsStep({ wizard }: { readonly wizard: ProviderWizard }) {
  const texts = useTexts().agentSettings
  const { length: count } = useAtomValue(wizard.selection.models)
  const { isRunning } = useAtomValue(wizard.discovery)
  return (
    <>
      <DiscoveryPanel wizard={wizard} />
      <ManualModel wizard={wizard} />
      <p className={styles.count}>{texts.connectionWizard.selected({ count })}</p>
      <GlassActionButton
        label={texts.wizardNext}
        width="100%"
        background="var(--action)"
        onPressed={count > 0 && !isRunning ? () => wizard.review() : undefined}
        data-testid="agent-provider-review"
      />
      <WizardBackButton wizard={wizard} />
    </>
  )
}
