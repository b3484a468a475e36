import {
  type BrowserStartupPreferences,
  getBrowserStartupPreferences,
} from '../../../protocol/preferences.ts'
import { runRepositoryAction, throwFailure } from '../../core_bridge/runtime/repository_support.ts'
import { loadPreferenceValue, preferenceStore } from './preference_store.ts'
import { preferenceTable } from './preference_table.ts'
import { runPreferencesOperation } from './preferences_operation.ts'
import { loadPrivacyReportHistory } from './privacy_report.ts'
import { offeredWebViewSettings } from './web_view_settings_table.ts'

const isFileBacked = (key: keyof typeof preferenceTable) => preferenceTable[key].isFileBacked

/** Loads what the first screens read without waiting. Fails when the store can't be read at all. */
export async function warmStartupPreferences(): Promise<void> {
  const ownFiles = offeredWebViewSettings.map(({ key }) => key).filter(isFileBacked)
  const [, ...results] = await Promise.all([
    loadPrivacyReportHistory(),
    loadStartupPreferences(),
    loadPreferenceValue('browser-ai-enabled'),
    ...ownFiles.map((key) => loadPreferenceValue(key)),
  ])
  for (const result of results) throwFailure(result)
}

/** One call of the core in place of one for each preference. */
export function loadStartupPreferences() {
  return runRepositoryAction('preferences.startup.load', async () => {
    const stored = await runPreferencesOperation(getBrowserStartupPreferences, {})
    preferenceStore.fill('userAgent', stored.userAgent)
    preferenceStore.fill('reduceMotion', stored.reduceMotion)
    preferenceStore.fill('conversation-web-search-v1', stored.conversationWebSearch)
    preferenceStore.fill('conversation-web-search-mode', stored.conversationWebSearchMode)
    preferenceStore.fill('hapticsEnabled', stored.hapticsEnabled)
    preferenceStore.fill('hapticsIntensity', stored.hapticsIntensity)
    preferenceStore.fill('layoutMode', stored.layoutMode)
    preferenceStore.fill('startPage', stored.startPage)
    preferenceStore.fill('cloudSync', stored.cloudSync)
    for (const { key } of offeredWebViewSettings) {
      if (!isFileBacked(key)) preferenceStore.fill(key, stored[key as keyof BrowserStartupPreferences])
    }
  })
}
