import '../app/main.tsx'
import { Info } from 'lucide-react'
import { SettingsRow } from '../app/design/lists/SettingsRow.tsx'
import { useOpenPanePage } from '../app/settings/panes/pane_pages.tsx'
import { settingsCategories, settingsRows } from '../app/settings/settings_door.ts'

/** The browser with a feature that adds a category and a row, which opens a page of its own. */
const heard: string[] = []
Object.assign(globalThis, { heard })

settingsCategories.add('about', { title: () => 'About tests', icon: Info, open: () => heard.push('about') })
settingsRows.add('pluginManager', {
  Row: ScriptsRow,
  searchWords: () => ['Userscripts'],
  status: () => '3 scripts',
  reset: () => heard.push('reset'),
})

function ScriptsRow() {
  const openPanePage = useOpenPanePage()
  const open = () =>
    openPanePage({ key: 'scripts-page', title: () => 'Scripts', Content: () => 'No scripts yet' })
  return <SettingsRow title="Userscripts" onTap={open} data-testid="scripts-row" />
}
