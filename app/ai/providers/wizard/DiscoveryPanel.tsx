import { useAtomValue } from 'jotai'
import { CircleAlert, Info, RotateCw } from 'lucide-react'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { SettingsSection } from '../../../design/lists/SettingsSection.tsx'
import { Spinner } from '../../../design/pieces/Spinner.tsx'
import { useTexts } from '../../../l10n/l10n.ts'
import {
  discoveryFailureText,
  type ProviderModelDiscoveryFailure,
} from '../configuration/provider_failure.ts'
import styles from './DiscoveryPanel.module.css'
import { ModelChoice, UnlistedModels } from './ModelChoice.tsx'
import type { ProviderWizard } from './provider_wizard.ts'

/** What the provider has said of its models: that it is still asked, why it says nothing, or all of them. */
export function DiscoveryPanel({ wizard }: { readonly wizard: ProviderWizard }) {
  const texts = useTexts().agentSettings.connectionWizard
  const { models, isRunning, failure } = useAtomValue(wizard.discovery)
  return (
    <div className={styles.panel} data-testid="agent-provider-discovery-content">
      {isRunning && (
        <div className={styles.waiting}>
          <Spinner />
          {texts.loadingModels}
        </div>
      )}
      {!isRunning && (failure || models.length === 0) && <DiscoveryNotice {...{ wizard, failure }} />}
      <UnlistedModels wizard={wizard} />
      {models.length > 0 && (
        <ModelChoice
          models={models}
          selection={wizard.selection}
          onRefresh={isRunning || failure ? undefined : () => void wizard.discover()}
        />
      )}
    </div>
  )
}

/** Only the person can mend these. */
const connectionFailures: readonly unknown[] = ['authentication', 'permission', 'endpoint']

interface DiscoveryNoticeProps {
  readonly wizard: ProviderWizard
  /** None for a provider without models. */
  readonly failure: ProviderModelDiscoveryFailure | undefined
}

function DiscoveryNotice({ wizard, failure }: DiscoveryNoticeProps) {
  const { retry, connectionWizard: texts } = useTexts().agentSettings
  const Icon = failure ? CircleAlert : Info
  return (
    <SettingsSection data-testid={`agent-provider-discovery-${failure ? 'error' : 'empty'}`}>
      <div role="status" className={styles.notice} data-failed={failure !== undefined || undefined}>
        <Icon aria-hidden size={20} />
        <div>
          <strong>{failure ? texts.discoveryFailed : texts.noModelsTitle}</strong>
          <p>{failure ? discoveryFailureText(failure) : texts.emptyModels}</p>
        </div>
        <div className={styles.actions}>
          {connectionFailures.includes(failure) && (
            <GlassActionButton
              label={texts.editConnection}
              height={36}
              onPressed={() => wizard.goBack()}
              data-testid="agent-provider-edit-connection"
            />
          )}
          <GlassActionButton
            icon={RotateCw}
            iconSize={15}
            label={retry}
            height={36}
            onPressed={() => void wizard.discover()}
            data-testid="agent-provider-discovery-retry"
          />
        </div>
      </div>
    </SettingsSection>
  )
}
