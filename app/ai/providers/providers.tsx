import { useAtomValue } from 'jotai'
import { currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { PanePageRow } from '../../settings/panes/PanePageRow.tsx'
import { settingsRows } from '../../settings/settings_door.ts'
import { syncedScreens } from '../../sync/synced_screens.ts'
import { aiAgentAvailable } from '../switch/ai_switch.ts'
import { loadAiSettings } from './configuration/ai_settings.ts'
import { EmbeddedAiSettings, openAiSettings } from './settings/AiSettingsPage.tsx'

const rowTexts = () => currentTranslations().settings.advanced.agentSettings

settingsRows.add('agentSettings', { Row: AgentSettingsRow, searchWords })
syncedScreens.add('ai_settings', loadAiSettings)

function searchWords(): readonly string[] {
  const { providerSection, agentSection, fields } = currentTranslations().agentSettings
  return [rowTexts().title, providerSection, agentSection, fields.providerModel, fields.apiKey]
}

function AgentSettingsRow() {
  const texts = useTexts().settings.advanced.agentSettings
  if (!useAtomValue(aiAgentAvailable)) return undefined
  return (
    <PanePageRow
      {...texts}
      page={{
        key: 'browser-ai-extensions-agent-detail',
        title: () => rowTexts().title,
        Content: EmbeddedAiSettings,
        openAlone: openAiSettings,
      }}
      data-testid="browser-settings-agent-settings-row"
    />
  )
}
