import { acceptedPreferenceTexts, storedPreferences } from '../../../protocol/preferences.ts'
import { parseThemeMode, type ThemeMode } from '../../platform/theme_mode.ts'
import { checkArgumentOneOf } from './preference_formats.ts'
import { runPreferencesOperation } from './preferences_operation.ts'

export async function readThemeModePreference(): Promise<ThemeMode> {
  return parseThemeMode(await runPreferencesOperation(storedPreferences.themeMode.get, {}))
}

/** Overlapping writes reach the core in the order they were made. */
export async function writeThemeModePreference(mode: ThemeMode): Promise<void> {
  const value = checkArgumentOneOf(mode, acceptedPreferenceTexts.themeMode, 'value')
  await runPreferencesOperation(storedPreferences.themeMode.set, { value })
}
