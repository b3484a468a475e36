import type { OmniboxSuggestion } from '../../../protocol/omnibox.ts'
import { isSameNavigationTarget } from '../tabs/navigation_targets.ts'
import type { PageRequest } from '../tabs/page_errand.ts'
import { isLocalNetworkHost } from './local_network.ts'

/** Whether a text is an address to open, and not words to search for. */
export function classifyAddressInput(text: string): boolean {
  // An error message that names an address is none, and a file's name may have blanks in it.
  if (/\s/.test(text)) return /^[a-z][a-z\d+.-]*:\/\//i.test(text) && URL.canParse(text)
  if (text.includes('://')) return true
  if (text.includes('.')) return canBeAddress(text)
  const host = parseHostLikeInput(text)?.host
  return host !== undefined && (isLocalNetworkHost(host) || host.includes(':'))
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

/** 3.14 and 6*1.5 are none, though the engine would take them for the names of hosts. */
function canBeAddress(text: string): boolean {
  const asTyped = URL.parse(text)
  const url = asTyped?.host === '' ? asTyped : URL.parse(`https://${text}`)
  if (!url || !/^[\w.-]*$|^\[/.test(url.hostname)) return false
  const isNumber = /^[\d.]+$/.test(url.hostname)
  // Only with a port or a path, 127.1 means this machine.
  return !isNumber || text.includes(url.hostname) || /^[\d.]+(:\d+|\/$)/.test(text)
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
  if (!host) return { url: /^[a-z][a-z\d+.-]*:/i.test(typed) ? typed : `https://${typed}` }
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
