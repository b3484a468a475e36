import { useAtomValue } from 'jotai'
import { displayNameFor } from '../../sync/devices/device_directory.ts'
import { deviceDirectoryProvider } from '../../sync/devices/sync_devices.ts'

/** Answers the name of a device of the account, as it is shown everywhere. */
export function useDeviceNames(): (deviceId: string) => string {
  const directory = useAtomValue(deviceDirectoryProvider)
  return (id) => displayNameFor(directory, id, directory.get(id) ?? '')
}
