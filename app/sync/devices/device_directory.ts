import { sha256 } from '@noble/hashes/sha2.js'

/** The name of each device by its id. */
export type DeviceDirectory = ReadonlyMap<string, string>

/** A device's name as it is shown; with a short tag where several have the same. */
export function displayNameFor(directory: DeviceDirectory, deviceId: string, name: string): string {
  const shown = cleaned(name)
  const alike = [...directory].filter(([, other]) => isAlike(other, shown)).map(([id]) => id)
  if (alike.length < 2) return shown
  const tag = deviceTag(deviceId)
  const isTaken = alike.some((id) => id !== deviceId && deviceTag(id) === tag)
  return `${shown} · ${isTaken ? deviceTag(deviceId, 6) : tag}`
}

function isAlike(name: string, other: string): boolean {
  return cleaned(name).toLowerCase() === other.toLowerCase()
}

function cleaned(name: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what goes
  return name.replace(/[\u0000-\u001f\u007f]/g, '').trim()
}

/** No letter in it can be taken for a digit. */
const tagLetters = '0123456789ABCDEFGHJKMNPQRSTVWXYZ'

/** The same on every device. */
export function deviceTag(deviceId: string, length: 4 | 6 = 4): string {
  const digest = sha256(new TextEncoder().encode(`vexlan.device.tag.v1:${deviceId}`))
  const number = new DataView(digest.buffer, digest.byteOffset).getUint32(0)
  return Array.from({ length }, (_, at) => tagLetters[(number >>> (27 - 5 * at)) & 31]).join('')
}
