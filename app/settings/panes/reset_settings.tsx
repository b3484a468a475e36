import { ChevronRight, RotateCcw } from 'lucide-react'
import { restoreSettings } from '../../../protocol/preferences.ts'
import { listenCore } from '../../core_bridge/runtime/core_link.ts'
import { SettingsRow } from '../../design/lists/SettingsRow.tsx'
import { showGlassConfirmDialog } from '../../design/overlays/glass_alert.tsx'
import { currentTranslations, useTexts } from '../../l10n/l10n.ts'
import { storeEdits } from '../edits/setting_edits.ts'
import { type PreferenceKey, resetPreference } from '../preferences/preference_store.ts'
import { settingsRows } from '../settings_door.ts'
import { showSaveFailure, showSettingsMessage } from '../settings_message.ts'

/** Belong to the settings, but no row gives them up. */
const furtherPreferences: readonly PreferenceKey[] = [
  'layoutMode',
  'warmTabCount',
  'browser-ai-enabled',
  'webviewDataDetectorTypes',
]

settingsRows.add('resetSettings', {
  Row: ResetSettingsRow,
  searchWords: () => [currentTranslations().settings.dashboard.reset],
})

function ResetSettingsRow() {
  return (
    <SettingsRow
      title={useTexts().settings.dashboard.reset}
      leading={<RotateCcw aria-hidden size={20} />}
      trailing={<ChevronRight aria-hidden size={14} color="var(--secondary-foreground)" />}
      onTap={() => void resetBrowserSettings()}
      data-testid="browser-settings-reset"
    />
  )
}

let isResetting = false

export async function resetBrowserSettings(): Promise<void> {
  if (isResetting) return
  isResetting = true
  try {
    if (!(await confirmReset())) return
    if (await onlyHere(restoreDefaults))
      showSettingsMessage(currentTranslations().settings.dashboard.resetDone)
    else showSaveFailure()
  } finally {
    isResetting = false
  }
}

/** The other devices keep their settings. */
async function onlyHere<T>(restore: () => Promise<T>): Promise<T> {
  const { promise: hasBegun, resolve: begin } = Promise.withResolvers<void>()
  const end = listenCore(restoreSettings, {}, { item: () => begin(), end: () => begin() })
  try {
    await hasBegun
    return await restore()
  } finally {
    end()
  }
}

/** Goes on after a failure, so that as much as possible is restored. */
async function restoreDefaults(): Promise<boolean> {
  const resets = await Promise.all(settingsRows.entries().map(async ([, { reset }]) => reset?.()))
  let isRestored = !resets.includes(false) && (await storeEdits())
  for (const key of furtherPreferences) {
    if ((await resetPreference(key)).outcome !== 'success') isRestored = false
  }
  return isRestored
}

function confirmReset(): Promise<boolean> {
  return showGlassConfirmDialog(() => {
    const texts = currentTranslations().settings.dashboard
    return {
      title: texts.resetTitle,
      message: texts.resetMessage,
      confirm: { label: texts.reset, testId: 'browser-settings-reset-confirm' },
    }
  })
}
