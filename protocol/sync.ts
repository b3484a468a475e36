import { SyncError } from './errors.ts'
import { bool, handle, int64, list, operation, record, text, uint32, type ValueOf } from './wire/wire.ts'

const syncVault = handle('SyncVault')

export const CloudSyncPreference = record('CloudSyncPreference', {
  enabled: bool,
  accountId: text,
  /** 0 when nothing was synced yet. */
  lastSyncedAtMs: int64,
  intervalMinutes: uint32,
  domains: list(text),
})
export type CloudSyncPreference = ValueOf<typeof CloudSyncPreference>

export const getCloudSyncPreference = operation(380, 'getCloudSyncPreference', {
  takes: { syncVault },
  gives: CloudSyncPreference,
  fails: SyncError,
})
export const saveCloudSyncPreference = operation(391, 'saveCloudSyncPreference', {
  takes: { syncVault, accountId: text, enabled: bool, lastSyncedAtMs: int64, intervalMinutes: uint32 },
  fails: SyncError,
})
