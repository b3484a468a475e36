import { atom } from 'jotai'
import type { SyncProgress, SyncRunResult } from './sync_progress.ts'

/**
 * `pausedAuth`: the session that has switched it on is gone. `needsSetup`: the account has no vault yet. `pendingUnlock`:
 * this device waits for the PIN. `settingUp`: no run has ended yet.
 */
export type SyncState =
  'off' | 'pausedAuth' | 'needsSetup' | 'pendingUnlock' | 'settingUp' | 'syncing' | 'synced' | 'failed'

export interface SyncStatus {
  readonly state: SyncState
  readonly lastSyncedAt?: Date | undefined
  readonly error?: unknown
  readonly accountId?: string | undefined
  /** Only while `syncing`. */
  readonly progress?: SyncProgress
  /** As the person has chosen, whatever has become of it. */
  readonly enabled: boolean
}

export interface SyncRunRecord {
  readonly number: number
  readonly result: SyncRunResult
}

export const syncOff: SyncStatus = { state: 'off', enabled: false }

/** Written by the service alone. */
export const syncStatus = atom(syncOff)
export const lastSyncRun = atom<SyncRunRecord>()
export const autoSyncInterval = atom(5)

export const syncStatusProvider = atom((get) => get(syncStatus))
export const isSyncEnabledProvider = atom((get) => get(syncStatus).enabled)
/** What a run may have changed is read again when this number does. */
export const syncRunNumberProvider = atom((get) => get(lastSyncRun)?.number ?? 0)
export const autoSyncIntervalProvider = atom((get) => get(autoSyncInterval))

/** While the account's vault is open here. */
export const isSyncActiveProvider = atom((get) => isActive(get(syncStatus)))

const waiting: readonly SyncState[] = ['off', 'pausedAuth', 'needsSetup', 'pendingUnlock']

/** Whether runs may start. */
export function isActive({ enabled, state }: SyncStatus): boolean {
  return enabled && !waiting.includes(state)
}
