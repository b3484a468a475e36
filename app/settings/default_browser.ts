import { Globe } from 'lucide-react'
import { intent } from '../../protocol/host_channels.ts'
import { currentTranslations } from '../l10n/l10n.ts'
import { callHost } from '../platform/host_channels.ts'
import { logWarning } from '../telemetry/app_logger.ts'
import { settingsCategories } from './settings_door.ts'
import { showSettingsMessage } from './settings_message.ts'

settingsCategories.add('defaultBrowser', {
  title: () => currentTranslations().settings.sections.defaultBrowser,
  icon: Globe,
  open: () => void openDefaultBrowserSettings(),
})

async function openDefaultBrowserSettings(): Promise<void> {
  try {
    await callHost(intent.openDefaultBrowserSettings)
  } catch (error) {
    logWarning('default_browser_settings_failed', { scope: 'Settings', error })
    showSettingsMessage(currentTranslations().settings.defaultBrowser.openFailed, { isError: true })
  }
}
