/** Scripts that change web pages as their readers like it: read, installed, run and kept up to date. */
import { currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { PanePageRow } from '../../settings/panes/PanePageRow.tsx'
import { settingsRows } from '../../settings/settings_door.ts'
import { syncedScreens } from '../../sync/synced_screens.ts'
import './api/script_host.ts'
import './manager/import_requests.ts'
import { refreshInjectionSnapshot } from '../../userscripts/runtime/refresh_scripts.ts'
import { EmbeddedUserScriptManager, openUserScriptManager } from './manager/UserScriptManagerPage.tsx'
import { loadUserScripts } from './manager/userscript_list.ts'

const rowTexts = () => currentTranslations().settings.advanced.pluginManager

settingsRows.add('pluginManager', { Row: UserScriptsRow, searchWords: () => Object.values(rowTexts()) })

// Open pages stay as they are; the next ones get the new scripts.
syncedScreens.add('userscripts', () => Promise.all([loadUserScripts(), refreshInjectionSnapshot()]))

function UserScriptsRow() {
  const texts = useTexts().settings.advanced.pluginManager
  return (
    <PanePageRow
      {...texts}
      page={{
        key: 'browser-ai-extensions-plugin-detail',
        title: () => rowTexts().title,
        Content: EmbeddedUserScriptManager,
        openAlone: openUserScriptManager,
      }}
      data-testid="browser-settings-plugin-manager-row"
    />
  )
}
