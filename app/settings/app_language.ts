import { atom } from 'jotai'
import { setAppLocale, useDeviceLocale } from '../l10n/l10n.ts'
import { startRecord } from '../platform/start_record.ts'
import { store } from '../platform/store.ts'
import { readSupportTextFile, writeSupportTextFile } from '../platform/support_files.ts'
import { logError } from '../telemetry/app_logger.ts'

const fileName = 'app_locale_preference'

export const appLanguagePreferences = ['system', 'zh', 'en'] as const
export type AppLanguagePreference = (typeof appLanguagePreferences)[number]

export function parseAppLanguagePreference(text: string | undefined): AppLanguagePreference {
  return appLanguagePreferences.find((preference) => preference === text) ?? 'system'
}

export const appLanguageProvider = atom<AppLanguagePreference>(
  parseAppLanguagePreference(startRecord.files.language?.trim()),
)

/** Resolves when the texts are in use. */
export function applyAppLanguage(preference: AppLanguagePreference): Promise<void> {
  // biome-ignore lint/correctness/useHookAtTopLevel: no hook, it makes the texts follow the device
  return preference === 'system' ? useDeviceLocale() : setAppLocale(preference)
}

/** Resolves when it is stored, or can't be. */
export async function setAppLanguage(preference: AppLanguagePreference): Promise<void> {
  if (!showAppLanguage(preference)) return
  const report = (error: unknown) => logError('while persisting the selected app language', error, 'AppRoot')
  await writeSupportTextFile(fileName, preference).catch(report)
}

/** For whoever has changed it past the settings. */
export async function readAppLanguageAgain(): Promise<void> {
  showAppLanguage(parseAppLanguagePreference(await readSupportTextFile(fileName)))
}

/** Answers whether it is another one than before. */
function showAppLanguage(preference: AppLanguagePreference): boolean {
  if (store.get(appLanguageProvider) === preference) return false
  store.set(appLanguageProvider, preference)
  applyAppLanguage(preference).catch((error) =>
    logError('while loading the selected app language', error, 'AppRoot'),
  )
  return true
}
