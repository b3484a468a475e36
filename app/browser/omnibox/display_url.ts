import { readableAddress } from './readable_address.ts'

/** An address without what every address has. */
export function displayUrlOf(target: string): string {
  const text = readableAddress(target)
  const place = URL.canParse(target) ? text.indexOf('://') : -1
  return place < 0 ? text : text.slice(place + 3).replace(/\/$/, '')
}
