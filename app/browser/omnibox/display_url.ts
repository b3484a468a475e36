import { readableHost } from './readable_host.ts'

/** An address without what every address has. */
export function displayUrlOf(target: string): string {
  const place = URL.canParse(target) ? target.indexOf('://') : -1
  if (place < 0) return target
  const text = target.slice(place + 3).replace(/\/$/, '')
  return text.replace(/^[^/?#:@]+/, readableHost)
}
