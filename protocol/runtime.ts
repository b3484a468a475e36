import { InitError, LocalDataClearError, SyncError } from './errors.ts'
import { CoreFault, NativeFault } from './faults.ts'
import { handle, list, newHandle, operation, record, text, uint64 } from './wire/wire.ts'

const runtime = handle('NativeRuntime')
const syncVault = handle('SyncVault')

export const createNativeRuntime = operation(358, 'createNativeRuntime', {
  gives: newHandle('NativeRuntime'),
})
/** One of three calls that must answer at once; the window answers them itself. */
export const setAppVersion = operation(351, 'setAppVersion', {
  takes: { runtime, appVersion: text, buildNumber: text },
  fails: InitError,
})
export const initializeRuntime = operation(359, 'initializeRuntime', {
  takes: { runtime, dbPath: text, userUuid: text },
  fails: InitError,
})
export const takeRecordedFaults = operation(355, 'takeRecordedFaults', {
  takes: { runtime },
  gives: list(NativeFault),
})

export const createSyncVault = operation(386, 'createSyncVault', { gives: newHandle('SyncVault') })
export const localSyncDeviceId = operation(384, 'localSyncDeviceId', {
  takes: { syncVault },
  gives: text,
  fails: SyncError,
})
export const setInstallationId = operation(375, 'setInstallationId', {
  takes: { syncVault, installationId: text },
  fails: SyncError,
})

export const getNativeBuildInfo = operation(349, 'getNativeBuildInfo', {
  takes: { runtime },
  gives: text,
  fails: InitError,
})
export const clearLocalData = operation(350, 'clearLocalData', {
  takes: { runtime, dbPath: text },
  fails: LocalDataClearError,
})

/** Images that the core keeps in its database, in bytes. */
export const NativeImageStorageUsage = record('NativeImageStorageUsage', {
  iconBytes1: uint64,
  iconBytes2: uint64,
  screenshotBytes: uint64,
})
export const clearImageCache = operation(371, 'storage.clearImageCache', { fails: CoreFault })
export const getStorageUsage = operation(374, 'storage.usage', {
  gives: NativeImageStorageUsage,
  fails: CoreFault,
})
