import type { OmniboxSuggestion } from '../../../protocol/omnibox.ts'
import { isSameNavigationTarget } from '../tabs/navigation_targets.ts'
import type { PageRequest } from '../tabs/page_errand.ts'
import { isLocalNetworkHost } from './local_network.ts'
import { canBeSite } from './site_names.ts'

/** Of other schemes without slashes nobody types addresses: `site:example.org` and `Error:a.b` are searched for. */
const scheme = /^([a-z][a-z\d+.-]*:\/\/|(blob|data|https?|javascript|magnet|mailto|view-source):\S)/i

/** Whether a text is an address to open, and not words to search for. */
export function classifyAddressInput(text: string): boolean {
  if (/\s/.test(text)) return scheme.test(text) && URL.canParse(text) && !isMessage(text)
  if (scheme.test(text)) return true
  // The full stop of a Chinese keyboard.
  if (/\.|。[a-z]/i.test(text)) return beginsWithSite(text)
  const host = parseHostLikeInput(text)?.host
  return host !== undefined && (isLocalNetworkHost(host) || host.includes(':'))
}

/** The names of files have blanks in them as well, but no such signs behind them. */
function isMessage(text: string): boolean {
  return /[/:]\s|\s.*[:：，。！]|\n/.test(text)
}

/** A link that was broken over several lines, in one piece. Any other text stays as it is. */
export function joinBrokenLink(pasted: string): string {
  // Chats and documents put signs around a link that nobody sees.
  const text = pasted.replace(/^\p{Cf}+|\p{Cf}+$/gu, '')
  const [first = '', ...others] = text.trim().split(/\s*\n\s*/)
  const isLink = first.includes('/') && classifyAddressInput(first) && !/\s/.test(first)
  const isBroken = others.length > 0 && others.every((line) => /^(?!\w+:\/\/)[!-~]+$/.test(line))
  return isLink && isBroken ? first + others.join('') : text
}

/** Versions, prices, files and names in programs have dots as well. */
function beginsWithSite(text: string): boolean {
  const host = URL.parse(`https://${text}`)?.hostname
  if (host === undefined || host.startsWith('[')) return host !== undefined
  const hasPort = /^[^/?#]+:\d{4}/.test(text)
  // The engine takes 3.14 for 3.0.0.14, and 127.1 for this machine.
  if (/^\d[\d.]*$/.test(host)) return text.includes(host) || hasPort || text.endsWith('/')
  if (!/^[\w-]+(\.[\w-]+)*\.?$/.test(host)) return false
  return hasPort || (/\.\w/.test(host) && (/[/?#]/.test(text) || canBeSite(host)))
}

interface TypedHost {
  /** In small letters. */
  readonly host: string
  /** With port and path as they were typed: `URL` would drop a port that is usual for its scheme. */
  readonly text: string
}

/** What was typed without a scheme, if it begins with a host. */
export function parseHostLikeInput(text: string): TypedHost | undefined {
  if (/:\/\/|\s/.test(text) || !URL.canParse(`http://${text}`)) return undefined
  const host = /^(\[[^\]]+\]|[^:@/?#\\[\]]+)(?::\d+)?(?=$|[/?#\\])/.exec(text)?.[1]
  return host === undefined ? undefined : { host: host.toLowerCase(), text }
}

/** https first, with http behind it: nobody types the scheme. */
export function buildPageRequest(text: string): PageRequest {
  const typed = text.trim()
  if (typed === '') return { url: '' }
  const host = parseHostLikeInput(typed)
  if (!host) return { url: scheme.test(typed) ? typed : `https://${typed}` }
  const insecure = `http://${host.text}`
  return isLocalNetworkHost(host.host)
    ? { url: insecure }
    : { url: `https://${host.text}`, fallbackUrl: insecure }
}

/** What choosing a suggestion submits. */
export function suggestionSubmitText(query: string, { kind, title, target }: OmniboxSuggestion): string {
  if (kind === 'searchSuggestion' || kind === 'searchNavigation') return title
  return kind === 'urlCompletion' ? preferTypedHost(query, target) : target
}

/** The typed host keeps its way to http, which its completed form would not have. */
export function preferTypedHost(query: string, target: string): string {
  const typed = query.trim()
  if (!parseHostLikeInput(typed) || !target.startsWith('https:')) return target
  const secure = `https://${typed}`
  const isSame = isSameNavigationTarget(secure, target) && URL.parse(secure)?.hash === URL.parse(target)?.hash
  return isSame ? typed : target
}
