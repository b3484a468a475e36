/** Begins the names of hosts that never exist: the engine looks none of them up. */
export const openingHost = 'vexlan-view-'

/**
 * What the element of a view loads first, for the engine to know it by. No page can guess it. It belongs to the site
 * that comes next, where that has a name: the process which the engine starts for the one then serves the other.
 */
export function newOpeningAddress(nextUrl: string | undefined): string {
  const { protocol, hostname = '' } = URL.parse(nextUrl ?? '') ?? {}
  // The engine also takes names with signs that it then asks no server for.
  const isNamedSite = protocol?.startsWith('http') && /^[\w.-]+$/.test(hostname) && !/^[\d.]+$/.test(hostname)
  const name = `${openingHost}${crypto.randomUUID()}`
  return isNamedSite ? `${protocol}//${name}.${hostname}/` : ofNoSite(name)
}

/** For the same view, where the engine lets no page element ask the site for anything. */
export function openingAddressOfNoSite(address: string): string {
  return ofNoSite(openingName(address) ?? '')
}

function ofNoSite(name: string): string {
  return `https://${name}.invalid/`
}

/** The part that makes it unique; the engine may have changed the rest. */
export function openingName(url: string): string | undefined {
  // Far beyond the end of any host: some addresses are endless.
  const { hostname } = URL.parse(url.slice(0, 1000)) ?? {}
  return hostname?.startsWith(openingHost) ? hostname.split('.')[0] : undefined
}
