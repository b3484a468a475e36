/**
 * Sites as assistants may use them: hosts, with a port where it is not the usual one. Each stands for the hosts below
 * it, too.
 */
export function siteOf(url: string): string | undefined {
  const parsed = URL.parse(url)
  if (!parsed || !['http:', 'https:'].includes(parsed.protocol)) return undefined
  return parsed.host.replace(/^www\./, '').replace(/\.(?=:|$)/, '')
}

export function isOnSites(url: string, sites: Iterable<string>): boolean {
  const site = siteOf(url)
  if (site === undefined) return false
  for (const allowed of sites) if (site === allowed || site.endsWith(`.${allowed}`)) return true
  return false
}
