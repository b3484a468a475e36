import { useAtomValue } from 'jotai'
import { ChevronRight } from 'lucide-react'
import { SettingsRow } from '../../design/lists/SettingsRow.tsx'
import { useTexts } from '../../l10n/l10n.ts'
import { installedExtensionsProvider } from '../installed/installed_extensions.ts'
import { openExtensionsPage } from './open_manager.ts'

/** In the settings. */
export function ExtensionsSettingsRow() {
  const texts = useTexts().browser.extensions
  const installed = useAtomValue(installedExtensionsProvider)
  return (
    <SettingsRow
      title={texts.title}
      subtitle={installed && texts.installedCount({ count: installed.length })}
      trailing={<ChevronRight aria-hidden size={16} />}
      data-testid="browser-settings-web-extensions-row"
      onTap={() => void openExtensionsPage()}
    />
  )
}
