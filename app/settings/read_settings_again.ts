import { showThemeMode } from '../platform/theme_mode.ts'
import { readAppLanguageAgain } from './app_language.ts'
import { loadSearchEngine } from './panes/search_engine_row.tsx'
import { readPreferencesAgain } from './preferences/preference_store.ts'
import { readThemeModePreference } from './preferences/theme_mode_preference.ts'

/** Another device has changed some of them. */
export async function readSettingsAgain(): Promise<void> {
  await Promise.all([
    readThemeModePreference().then(showThemeMode),
    readAppLanguageAgain(),
    loadSearchEngine(),
    readPreferencesAgain(),
  ])
}
