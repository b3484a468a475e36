/**
 * Whether the browser may load an address into a page that shows another one. All that a person, the agent, a
 * script or another program hands in comes through here; what a page opens itself, the engine judges.
 */
export function isLoadable(address: string, shownAddress = ''): boolean {
  const url = URL.parse(address)
  switch (url?.protocol) {
    case 'http:':
    case 'https:':
      return url.hostname !== ''
    case 'about:':
      return url.pathname === 'blank'
    case 'data:':
      return true
    case 'blob:':
      return url.origin !== 'null' && url.origin === URL.parse(shownAddress)?.origin
    case 'file:':
      return URL.parse(shownAddress)?.protocol === 'file:'
    default:
      return false
  }
}
