import { useAtomValue } from 'jotai'
import { GlassActionButton } from '../../../design/buttons/GlassActionButton.tsx'
import { useGlassModal } from '../../../design/overlays/glass_modal_scope.ts'
import { Phrase } from '../../../design/pieces/Phrase.tsx'
import { Spinner } from '../../../design/pieces/Spinner.tsx'
import { pushPage } from '../../../design/routes/pages.ts'
import { describeErrorForUser } from '../../../l10n/error_messages.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import { aiAgentAvailable } from '../../switch/ai_switch.ts'
import { AiPage } from '../AiPage.tsx'
import { agentSetupProvider } from '../configuration/agent_setup.ts'
import { agentSettingsProvider, loadAiSettings } from '../configuration/ai_settings.ts'
import { AiSettingsOverview } from './AiSettingsOverview.tsx'
import styles from './AiSettingsPage.module.css'
import { AiSetupGuide } from './AiSetupGuide.tsx'

/** As a page of its own. Resolves when the person has left it. */
export function openAiSettings(): Promise<void> {
  return pushPage(() => <AiSettingsPage />)
}

function AiSettingsPage() {
  const page = useGlassModal()
  return (
    <AiPage
      title={useTexts().agentSettings.title}
      onBack={() => page.close()}
      closeKey="browser-agent-settings-close"
      onRefresh={loadAiSettings}
      data-testid="browser-agent-settings-page"
    >
      <AiSettingsContent />
    </AiPage>
  )
}

/** Inside the settings. */
export function EmbeddedAiSettings() {
  return (
    <div data-testid="browser-agent-settings-embedded">
      <AiSettingsContent />
    </div>
  )
}

/** Nothing is read while AI is off. */
function AiSettingsContent() {
  const { disabledMessage } = useTexts().settings.fields.disableAi
  return useAtomValue(aiAgentAvailable) ? (
    <Configuration />
  ) : (
    <p className={styles.off}>
      <Phrase>{disabledMessage}</Phrase>
    </p>
  )
}

function Configuration() {
  const texts = useTexts().agentSettings
  const settings = useAtomValue(agentSettingsProvider)
  const isSetUp = useAtomValue(agentSetupProvider)
  if (!settings || isSetUp === undefined) return <Spinner />
  if (settings.loadError !== undefined)
    return (
      <div role="alert" className={styles.failure} data-testid="browser-settings-load-error">
        <strong>{texts.operationFailed}</strong>
        {describeErrorForUser(settings.loadError)}
        <GlassActionButton label={texts.retry} onPressed={() => void loadAiSettings()} />
      </div>
    )
  return !isSetUp && settings.providers.length === 0 ? (
    <AiSetupGuide />
  ) : (
    <AiSettingsOverview settings={settings} />
  )
}
