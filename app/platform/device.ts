import { type DeviceDescription, device } from '../../protocol/device.ts'
import { callHost } from './host_channels.ts'

let description: Promise<DeviceDescription> | undefined

/** Stays the same while the browser runs. */
export function describeDevice(): Promise<DeviceDescription> {
  description ??= callHost(device.describe)
  return description
}
