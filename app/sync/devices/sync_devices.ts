import { atom } from 'jotai'
import { pair } from '../../l10n/l10n.ts'
import { FormatError } from '../../platform/format_error.ts'
import { loadedSource } from '../loaded_source.ts'
import { isSyncActiveProvider, syncRunNumberProvider } from '../service/sync_status.ts'
import { syncCalls } from '../sync_calls.ts'
import type { DeviceDirectory } from './device_directory.ts'
import { nameInForce } from './device_name.ts'

/** As the cloud knows it. */
export interface SyncDevice {
  readonly device_id: string
  readonly device_name: string
  readonly platform: string
  readonly app_version: string
  /** ISO 8601. */
  readonly last_synced_at: string
}

export const syncDevicesProvider = loadedSource(async (get): Promise<readonly SyncDevice[]> => {
  get(syncRunNumberProvider)
  // Their names are sealed.
  if (!get(isSyncActiveProvider)) return []
  const found: unknown = JSON.parse(await syncCalls.devices())
  if (!Array.isArray(found))
    throw new FormatError(pair('无法读取设备列表', 'Could not read the list of devices'))
  return found
})

/** This device, with the name that is in force. */
export const localDeviceProvider = loadedSource(async (get) => {
  get(syncRunNumberProvider)
  const [id, name] = await Promise.all([syncCalls.deviceId(), nameInForce(syncCalls)])
  return { id, name }
})

export const deviceDirectoryProvider = atom((get): DeviceDirectory => {
  const devices = get(syncDevicesProvider).value ?? []
  const here = get(localDeviceProvider).value
  const names = devices.map(({ device_id, device_name }) => [device_id, device_name] as const)
  return new Map(here ? [...names, [here.id, here.name]] : names)
})
