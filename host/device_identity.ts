import { hostname } from 'node:os'
import { deviceIdentity } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'
import type { SupportFiles } from './support_files.ts'

const identityFile = 'device_identity.txt'

/** The installation keeps its identity when its data is cleared. */
export function serveDeviceIdentity(channels: Channels, files: SupportFiles): void {
  const takeIfAbsent = async (seed: string) => {
    const kept = (await files.read(identityFile))?.trim()
    if (kept) return kept
    await files.write(identityFile, seed)
    return seed
  }
  // One after the other: else two cores that start at once would both be the first.
  let last: Promise<unknown> = Promise.resolve()
  channels.serve(deviceIdentity.seedIdentityIfAbsent, ({ seed }) => {
    const taking = last.then(() => takeIfAbsent(seed))
    last = taking.catch(() => {})
    return taking
  })
  // The network's part of the name says nothing to the person.
  channels.serve(deviceIdentity.getReadableDeviceInfo, () => ({ name: hostname().split('.')[0] ?? '' }))
}
