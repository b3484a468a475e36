import { SyncError } from './errors.ts'
import { CoreFault } from './faults.ts'
import {
  bool,
  bytes,
  handle,
  int64,
  list,
  operation,
  optional,
  record,
  secretText,
  streamOperation,
  text,
  uint32,
  uint64,
  type ValueOf,
} from './wire/wire.ts'

export { createSyncVault, localSyncDeviceId } from './runtime.ts'

export const CloudSyncPreference = record('CloudSyncPreference', {
  enabled: bool,
  accountId: text,
  /** 0 when nothing was synced yet. */
  lastSyncedAtMs: int64,
  intervalMinutes: uint32,
  /** The categories that are switched off. */
  domains: list(text),
})
export type CloudSyncPreference = ValueOf<typeof CloudSyncPreference>

export const CloudDevice = record('CloudDevice', {
  deviceId: text,
  deviceName: text,
  /** When it last told of its tabs. */
  updatedAtMs: int64,
  isThisDevice: bool,
})

export const CloudTabRecord = record('CloudTabRecord', {
  tabId: text,
  url: text,
  title: optional(text),
  isLocked: bool,
  lastActiveAtMs: int64,
  icon: optional(bytes),
})
export type CloudTabRecord = ValueOf<typeof CloudTabRecord>

export const CloudDeviceTabs = record('CloudDeviceTabs', { device: CloudDevice, tabs: list(CloudTabRecord) })
export type CloudDeviceTabs = ValueOf<typeof CloudDeviceTabs>

export const SyncStorageUsage = record('SyncStorageUsage', { usedBytes: int64, limitBytes: uint64 })
export type SyncStorageUsage = ValueOf<typeof SyncStorageUsage>

export const SyncStorageCategory = record('SyncStorageCategory', {
  kind: text,
  bytes: uint64,
  recordCount: uint64,
})

export const SyncStorageCategories = record('SyncStorageCategories', {
  measuredAtMs: int64,
  entries: list(SyncStorageCategory),
})
export type SyncStorageCategories = ValueOf<typeof SyncStorageCategories>

const SyncVaultKeyDerivation = record('SyncVaultKeyDerivation', {
  algorithm: text,
  salt: bytes,
  params: record('SyncVaultKdfParams', {
    memoryKiB: uint32,
    passes: uint32,
    parallelism: uint32,
    keyLength: uint32,
  }),
  version: uint32,
})

const SyncVaultSealedKey = record('SyncVaultSealedKey', { version: uint32, nonce: bytes, content: bytes })

/** Its presence says that the account has a vault. */
export const SyncVaultPinState = record('SyncVaultPinState', {
  keyDerivation: SyncVaultKeyDerivation,
  sealedKey: SyncVaultSealedKey,
})
export type SyncVaultPinState = ValueOf<typeof SyncVaultPinState>

const syncVault = handle('SyncVault')
const fails = SyncError
const takes = { syncVault }

export const getCloudSyncPreference = operation(380, 'getCloudSyncPreference', {
  takes,
  gives: CloudSyncPreference,
  fails,
})
export const saveCloudSyncPreference = operation(391, 'saveCloudSyncPreference', {
  takes: { syncVault, accountId: text, enabled: bool, lastSyncedAtMs: int64, intervalMinutes: uint32 },
  fails,
})

/** The answer is JSON: `upload` and `download` with `frames` and `wire_bytes`, and `applied_cells`. */
export const runBrowserSyncOnce = operation(390, 'runBrowserSyncOnce', {
  takes: { syncVault, deviceName: text },
  gives: text,
  fails,
})
/** JSON: `phase`, `upload_frames_done` and so on. */
export const browserSyncProgressSnapshot = operation(377, 'browserSyncProgressSnapshot', {
  takes,
  gives: text,
  fails,
})
export const cancelBrowserSync = operation(378, 'cancelBrowserSync', { takes, fails })

/** A JSON array with `device_id`, `device_name`, `platform`, `app_version` and `last_synced_at`. */
export const listSyncDevices = operation(382, 'listSyncDevices', { takes, gives: text, fails })
export const localDeviceCustomName = operation(383, 'localDeviceCustomName', {
  takes,
  gives: optional(text),
  fails,
})
export const setLocalDeviceCustomName = operation(395, 'setLocalDeviceCustomName', {
  takes: { syncVault, name: optional(text) },
  fails,
})
export const removeSyncDevice = operation(389, 'removeSyncDevice', {
  takes: { syncVault, deviceId: text },
  fails,
})
export const otherDeviceTabs = operation(387, 'otherDeviceTabs', {
  takes,
  gives: list(CloudDeviceTabs),
  fails,
})

export const setSyncDomain = operation(396, 'setSyncDomain', {
  takes: { syncVault, domain: text, enabled: bool, clearsCloudData: bool },
  fails,
})
/** JSON: bytes in the cloud by category. */
export const syncDomainUsage = operation(399, 'syncDomainUsage', { takes, gives: text, fails })
export const syncStorageUsage = operation(398, 'syncStorageUsage', { takes, gives: SyncStorageUsage, fails })
/** Nothing before the first run has ended. */
export const syncedContent = operation(373, 'storage.syncedContent', {
  takes: { accountId: text },
  gives: optional(SyncStorageCategories),
  fails: CoreFault,
})

export const getSyncVault = operation(388, 'syncVault', { takes, gives: optional(SyncVaultPinState), fails })
export const setupRemoteSyncVault = operation(397, 'setupRemoteSyncVault', {
  takes: { syncVault, accountId: text, pin: secretText },
  fails,
})
export const unlockRemoteSyncVault = operation(400, 'unlockRemoteSyncVault', {
  takes: { syncVault, pin: secretText },
  fails,
})
export const changeRemoteSyncVaultPin = operation(379, 'changeRemoteSyncVaultPin', {
  takes: { syncVault, oldPin: secretText, newPin: secretText },
  fails,
})
export const lockSyncVault = operation(385, 'lockSyncVault', { takes, fails })
export const getUnlockedSyncVaultAccountId = operation(401, 'getUnlockedSyncVaultAccountId', {
  takes,
  gives: optional(text),
  fails,
})

/** With whose account the data on this computer was last synced. Before it joins another one, the person is asked. */
export const lastSyncedAccountId = operation(1202, 'lastSyncedAccountId', {
  takes,
  gives: optional(text),
  fails,
})
/** Tells the names of the tables in which a run has just changed something, so that screens read them again. */
export const followSyncedChanges = streamOperation(1203, 'followSyncedChanges', { item: list(text) })

/** Categories that are off here because another device has cleared them in the cloud. */
export const domainsClearedElsewhere = operation(1204, 'domainsClearedElsewhere', {
  takes,
  gives: list(text),
  fails,
})

/** JSON: by category, how many records were too large for the cloud and have stayed on this device. */
export const recordsKeptHere = operation(1206, 'recordsKeptHere', { takes, gives: text, fails })
