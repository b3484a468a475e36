import * as calls from '../../protocol/sync.ts'
import { type AnyOperation, type ArgumentsOf, Handle, type ResultOf } from '../../protocol/wire/wire.ts'
import { callCore } from '../core_bridge/runtime/core_link.ts'
import { nativeCoreService } from '../core_bridge/runtime/native_core_service.ts'
import { requireNonBlank } from '../platform/misuse.ts'

/** Nothing is kept in it between two calls. */
const syncVault = Handle.standing('SyncVault')

type Given<O extends AnyOperation> = Omit<ArgumentsOf<O>, 'syncVault'>

async function run<O extends AnyOperation>(operation: O, given: Given<O>): Promise<ResultOf<O>> {
  const args = { ...given, syncVault } as unknown as ArgumentsOf<O>
  return nativeCoreService.runOperation(operation.name, () =>
    callCore<AnyOperation>(operation, args),
  ) as Promise<ResultOf<O>>
}

/** What the core does for the sync. */
export const syncCalls = {
  runOnce: (deviceName: string) => run(calls.runBrowserSyncOnce, { deviceName }),
  progress: () => run(calls.browserSyncProgressSnapshot, {}),
  cancel: () => run(calls.cancelBrowserSync, {}),

  vault: () => run(calls.getSyncVault, {}),
  unlockedAccountId: () => run(calls.getUnlockedSyncVaultAccountId, {}),
  lastAccountId: () => run(calls.lastSyncedAccountId, {}),
  lock: () => run(calls.lockSyncVault, {}),
  setUp: async (accountId: string, pin: string) =>
    run(calls.setupRemoteSyncVault, {
      accountId: requireNonBlank(accountId, 'accountId'),
      pin: requireNonBlank(pin, 'pin'),
    }),
  unlock: async (pin: string) => run(calls.unlockRemoteSyncVault, { pin: requireNonBlank(pin, 'pin') }),
  changePin: async (oldPin: string, newPin: string) =>
    run(calls.changeRemoteSyncVaultPin, {
      oldPin: requireNonBlank(oldPin, 'oldPin'),
      newPin: requireNonBlank(newPin, 'newPin'),
    }),

  storageUsage: () => run(calls.syncStorageUsage, {}),
  domainUsage: () => run(calls.syncDomainUsage, {}),
  domainsClearedElsewhere: () => run(calls.domainsClearedElsewhere, {}),
  recordsKeptHere: () => run(calls.recordsKeptHere, {}),
  storedPreference: () => run(calls.getCloudSyncPreference, {}),
  setDomain: (domain: string, enabled: boolean, clearsCloudData: boolean) =>
    run(calls.setSyncDomain, { domain, enabled, clearsCloudData }),

  deviceId: () => run(calls.localSyncDeviceId, {}),
  customDeviceName: () => run(calls.localDeviceCustomName, {}),
  nameDevice: (name: string) => run(calls.setLocalDeviceCustomName, { name }),
  devices: () => run(calls.listSyncDevices, {}),
  removeDevice: (deviceId: string) => run(calls.removeSyncDevice, { deviceId }),
  otherDeviceTabs: () => run(calls.otherDeviceTabs, {}),
}
export type SyncCalls = typeof syncCalls
