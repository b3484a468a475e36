import { channelMethods, json, record, text, type ValueOf } from './wire/wire.ts'

const method = channelMethods('net.vexlan.browser/device')

type Facts = Readonly<Record<string, string>>

/** What the browser runs on. */
export const DeviceDescription = record('DeviceDescription', {
  /** Its name and version, and what else is known. */
  os: json<Facts>('os'),
  /** Its maker, model and processor, as far as they are known. */
  device: json<Facts>('device'),
  chromiumVersion: text,
  revision: text,
  javaScriptVersion: text,
  runtimeVersion: text,
})
export type DeviceDescription = ValueOf<typeof DeviceDescription>

export const device = { describe: method('describe', { gives: DeviceDescription }) }
