import * as calls from '../../../protocol/sync.ts'
import { readUsage } from '../../../protocol/sync_service.ts'
import type { Core } from '../../runtime/core.ts'
import type { Cloud } from '../cloud.ts'
import { SyncDevices } from '../devices.ts'
import { SealedCloud } from '../sealed_cloud.ts'
import { SyncVault } from './sync_vault.ts'

/** The vault of the account, its devices, and what lies in the cloud. */
export function answerVault(core: Core): { readonly vault: SyncVault; readonly cloud: Cloud } {
  const { answer } = core
  const vault = new SyncVault(core)
  const devices = new SyncDevices(core, vault)

  answer(calls.getSyncVault, () => vault.read())
  answer(calls.setupRemoteSyncVault, ({ accountId, pin }) => vault.setUp(accountId, pin))
  answer(calls.unlockRemoteSyncVault, ({ pin }) => vault.unlock(pin))
  answer(calls.changeRemoteSyncVaultPin, ({ oldPin, newPin }) => vault.changePin(oldPin, newPin))
  answer(calls.lockSyncVault, () => vault.lock())
  answer(calls.getUnlockedSyncVaultAccountId, () => vault.unlockedAccountId())

  answer(calls.listSyncDevices, async () => JSON.stringify(await devices.list()))
  answer(calls.removeSyncDevice, ({ deviceId }) => devices.remove(deviceId))
  answer(calls.localDeviceCustomName, () => devices.customName)
  answer(calls.setLocalDeviceCustomName, ({ name }) => devices.rename(name))

  answer(calls.syncDomainUsage, async () => {
    const { categories } = await vault.ask(readUsage, {})
    return JSON.stringify(Object.fromEntries(categories.map(({ name, bytes }) => [name, bytes])))
  })
  answer(calls.syncStorageUsage, async () => {
    const { usedBytes, limitBytes } = await vault.ask(readUsage, {})
    return { usedBytes, limitBytes: BigInt(limitBytes) }
  })
  return { vault, cloud: new SealedCloud(vault, devices) }
}
