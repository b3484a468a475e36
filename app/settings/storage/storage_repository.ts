import { type LocalStorageUsage, profileStorage } from '../../../protocol/profile_storage.ts'
import { clearImageCache, getStorageUsage } from '../../../protocol/runtime.ts'
import type { ValueOf } from '../../../protocol/wire/wire.ts'
import { callCore } from '../../core_bridge/runtime/core_link.ts'
import { nativeCoreService } from '../../core_bridge/runtime/native_core_service.ts'
import { type OperationResult, runRepositoryAction } from '../../core_bridge/runtime/repository_support.ts'
import { callHost } from '../../platform/host_channels.ts'
import { tell } from '../../platform/window_link.ts'
import { clearWebEngineCache } from '../../webview/engine_cache.ts'

export type StorageUsage = LocalStorageUsage
type ImagesInDatabase = ValueOf<typeof getStorageUsage.gives>

const clearedListeners = new Set<() => void>()
/** For whoever still holds something of it. */
export function onImageCacheCleared(listener: () => void): void {
  clearedListeners.add(listener)
}

export const storageRepository = {
  /** What takes up room on this device. */
  usage: (): Promise<OperationResult<StorageUsage>> =>
    runRepositoryAction('storage.usage', async () => {
      const [images, files] = await Promise.all([
        nativeCoreService.runOperation(getStorageUsage.name, () => callCore(getStorageUsage)),
        callHost(profileStorage.measure),
      ])
      return computeStorageUsage(files, images)
    }),

  /** Whatever is fetched or drawn again by itself. Chat images, downloads and sign-ins stay. */
  clearCache: (): Promise<OperationResult<void>> =>
    runRepositoryAction('storage.clearCache', async () => {
      await nativeCoreService.runOperation(clearImageCache.name, () => callCore(clearImageCache))
      for (const listener of clearedListeners) tell(listener)
      await callHost(profileStorage.removeSnapshots)
      await clearWebEngineCache()
    }),
}

/** Icons and pictures of tabs lie in the database, and count as what they are. */
export function computeStorageUsage(
  files: LocalStorageUsage,
  { iconBytes1, iconBytes2, screenshotBytes }: ImagesInDatabase,
): StorageUsage {
  const favicons = Math.min(Number(iconBytes1 + iconBytes2), files.databases)
  const thumbnails = Math.min(Number(screenshotBytes), files.databases - favicons)
  return {
    ...files,
    databases: files.databases - favicons - thumbnails,
    favicons,
    screenshots: files.screenshots + thumbnails,
  }
}

export function totalBytes(usage: StorageUsage): number {
  return Object.values(usage).reduce((sum, bytes) => sum + bytes, 0)
}

/** What clearing the cache gives back for certain; the engine doesn't say what its own is worth. */
export function clearableBytes({ favicons, screenshots }: StorageUsage): number {
  return favicons + screenshots
}
