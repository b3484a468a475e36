/** Scripts that change web pages as their readers like it: read, installed, run and kept up to date. */
import { ChevronRight } from 'lucide-react'
import { SettingsRow } from '../design/lists/SettingsRow.tsx'
import { currentTranslations, useTexts } from '../l10n/l10n.ts'
import { useOpenPanePage } from '../settings/panes/pane_pages.tsx'
import { settingsRows } from '../settings/settings_door.ts'
import './api/script_host.ts'
import './manager/import_requests.ts'
import { EmbeddedUserScriptManager, openUserScriptManager } from './manager/UserScriptManagerPage.tsx'

const rowTexts = () => currentTranslations().settings.advanced.pluginManager

settingsRows.add('pluginManager', { Row: UserScriptsRow, searchWords: () => Object.values(rowTexts()) })

function UserScriptsRow() {
  const texts = useTexts().settings.advanced.pluginManager
  const openPanePage = useOpenPanePage()
  return (
    <SettingsRow
      {...texts}
      trailing={<ChevronRight aria-hidden size={16} />}
      onTap={() =>
        openPanePage({
          key: 'browser-ai-extensions-plugin-detail',
          title: () => rowTexts().title,
          Content: EmbeddedUserScriptManager,
          openAlone: openUserScriptManager,
        })
      }
      data-testid="browser-settings-plugin-manager-row"
    />
  )
}
