/** An address without what every address has. */
export function displayUrlOf(target: string): string {
  const place = URL.canParse(target) ? target.indexOf('://') : -1
  return place < 0 ? target : target.slice(place + 3).replace(/\/$/, '')
}
