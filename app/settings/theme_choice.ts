import { store } from '../platform/store.ts'
import { type ThemeMode, themeModeProvider } from '../platform/theme_mode.ts'
import { logError } from '../telemetry/app_logger.ts'
import { writeThemeModePreference } from './preferences/theme_mode_preference.ts'

/** Shows the theme at once and remembers it; a failed write leaves it in effect until the end. */
export async function setAppThemeMode(mode: ThemeMode): Promise<void> {
  if (store.get(themeModeProvider) === mode) return
  store.set(themeModeProvider, mode)
  await writeThemeModePreference(mode).catch((error) =>
    logError('while persisting the selected app theme mode', error, 'AppRoot'),
  )
}
