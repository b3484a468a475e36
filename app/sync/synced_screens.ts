import { followSyncedChanges } from '../../protocol/sync.ts'
import { listenCore } from '../core_bridge/runtime/core_link.ts'
import { keepListening } from '../core_bridge/runtime/keep_listening.ts'
import { nativeCoreService } from '../core_bridge/runtime/native_core_service.ts'
import { FeatureDoor } from '../platform/feature_door.ts'
import { store } from '../platform/store.ts'
import { isSyncEnabledProvider } from './service/sync_status.ts'

const names = [
  'bookmarks',
  'history',
  'settings',
  'site_settings',
  'userscripts',
  'extensions',
  'ai_settings',
  'ai_threads',
  'feature_guides',
] as const

/** What a feature reads again when a run has brought something for it, by the name that it has in the core. */
export const syncedScreens = new FeatureDoor<(typeof names)[number], () => unknown>(names)

/** For something small that the other devices should know at once. */
export async function syncSoon(): Promise<void> {
  if (store.get(isSyncEnabledProvider))
    await (await import('./service/sync_service.ts')).syncService.syncNow()
}

export function keepScreensSynced(): void {
  keepListening<readonly string[]>('synced_changes', {
    listen: async (heard) => {
      await nativeCoreService.ensureInitialized()
      return listenCore(followSyncedChanges, {}, heard)
    },
    onItem(changed) {
      for (const [name, readAgain] of syncedScreens.entries()) if (changed.includes(name)) readAgain()
    },
    scope: 'SyncService',
  })
}
