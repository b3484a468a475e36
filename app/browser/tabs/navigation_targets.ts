import { isWebScheme } from '../../platform/link_checks.ts'

export function nonEmptyUrlText(url: string | undefined): string | undefined {
  return url?.trim() || undefined
}

/** Whether two addresses lead to the same page, wherever in it they point. */
export function isSameNavigationTarget(one: string | undefined, other: string | undefined): boolean {
  const [a, b] = [nonEmptyUrlText(one), nonEmptyUrlText(other)]
  if (a === b) return true
  const [first, second] = [URL.parse(a ?? ''), URL.parse(b ?? '')]
  return !!first && !!second && pageOf(first) === pageOf(second)
}

function pageOf(url: URL): string {
  if (!isWebScheme(url.protocol.slice(0, -1))) return url.href
  const { protocol, username, password, host, pathname, search } = url
  return JSON.stringify([protocol, username, password, host, pathname, search])
}

/** The title worth keeping: none when it only repeats the address. */
export function cleanNavigationText(title: string | undefined, url: string): string | undefined {
  const text = title?.trim() ?? ''
  const lower = text.toLowerCase()
  const host = URL.parse(url.trim())?.hostname ?? ''
  const repeats = ['', 'null', 'undefined', host, host.replace(/^www\./, '')]
  return repeats.includes(lower) || text === url.trim() ? undefined : text
}
