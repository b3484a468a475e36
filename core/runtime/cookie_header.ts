import type { DownloadCookie } from '../../protocol/downloads.ts'

/** What a server hears of them; empty when none is for it. */
export function cookieHeader(cookies: readonly DownloadCookie[], url: URL): string {
  const sent = cookies.filter((each) => isSentTo(each, url))
  return sent.map(({ name, value }) => `${name}=${value}`).join('; ')
}

function isSentTo(
  { domain, path = '/', isSecure }: DownloadCookie,
  { hostname, pathname, protocol }: URL,
): boolean {
  if (isSecure && protocol !== 'https:') return false
  const isHost = domain?.startsWith('.')
    ? `.${hostname}`.endsWith(domain.toLowerCase())
    : domain === undefined || domain.toLowerCase() === hostname
  const folder = path.endsWith('/') ? path : `${path}/`
  return isHost && (pathname === path || pathname.startsWith(folder))
}
