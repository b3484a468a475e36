import { nativeCoreService } from '../app/core_bridge/runtime/native_core_service.ts'
import { preferenceStore, savePreference } from '../app/settings/preferences/preference_store.ts'
import { warmStartupPreferences } from '../app/settings/preferences/startup_preferences.ts'

/** The program of a window that keeps preferences and nothing else. */
const testPreferences = {
  /** One that the core keeps and one that has a file of its own. */
  choose: () =>
    Promise.all([savePreference('layoutMode', 'forceDesktop'), savePreference('browser-ai-enabled', false)]),
  read: () => [preferenceStore.read('layoutMode'), preferenceStore.read('browser-ai-enabled')],
}
export type TestPreferences = typeof testPreferences
Object.assign(globalThis, { testPreferences })
await nativeCoreService.ensureInitialized()
await warmStartupPreferences()
document.body.dataset.startup = 'ready'
