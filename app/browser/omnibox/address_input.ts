import type { OmniboxSuggestion } from '../../../protocol/omnibox.ts'
import { fileUrlOf } from '../../../protocol/pdf_address.ts'
import { isSameNavigationTarget } from '../tabs/navigation_targets.ts'
import type { PageRequest } from '../tabs/page_errand.ts'
import { isLocalNetworkHost } from './local_network.ts'
import { findLink, mendScheme } from './pasted_link.ts'
import { judgeHost, parseHostLikeInput } from './typed_host.ts'

/** What the person has said that a text is. Of any other text, its form has to tell. */
export type TextMeaning = 'address' | 'search'

/** Whether a text is an address to open, and not words to search for. */
export function classifyAddressInput(text: string): boolean {
  return findAddress(text) !== undefined
}

/** Whether an address may as well be the name of something that somebody looks for: node.js, package.json. */
export function mayBeSearch(text: string): boolean {
  const typed = text.trim()
  return !hasScheme(typed) && judgeHost(typed) === 'maybe'
}

/** The address that a text is or brings along, without what else stands there. Of paths, those of documents count. */
function findAddress(text: string): string | undefined {
  const [, , path] = /^(["']?)((?:\/(?!\/)|[a-z]:\\)[^\n]*\.pdf)\1$/i.exec(text.trim()) ?? []
  if (path !== undefined) return fileUrlOf(path)
  const typed = mendScheme(text.trim())
  if (hasShortScheme(typed)) return typed
  const host = typed.replace(/(?<=[a-z\d/])[,;，。；、]{1,3}$/i, '')
  if (!hasScheme(typed) && judgeHost(host) !== 'none') return host
  if (isFileOnSite(typed)) return typed.replaceAll(' ', '%20')
  const link = findLink(typed)
  if (link !== undefined) return link
  // A file's name may have blanks in it.
  const isOne = !/\s/.test(typed) || (!/\n|\s\w+:\/\//.test(typed) && URL.canParse(typed))
  return hasScheme(typed) && isOne ? typed : undefined
}

/** localhost:8080/Building code.pdf, but not two addresses in a row. */
function isFileOnSite(text: string): boolean {
  if (!/^[^\s/]+\/[^\n\t]* [^\n\t]*\.[a-z][a-z\d]{1,4}$/i.test(text)) return false
  const [first = '', ...others] = text.split(' ')
  const isSite = (word: string) => judgeHost(word) === 'site'
  return isSite(first) && !others.some((word) => word.includes('/') && isSite(word))
}

/** Other schemes without `//` are hardly ever typed, but std::string and site:example.org are. */
const shortSchemes = [
  /^(mailto|sips?|xmpp):(\?|[^\s@]+@)/i,
  /^(tel|sms|smsto|callto|facetime):[+(\d]/i,
  /^(data:[\w/+.;=-]*,|geo:-?\d|magnet:\?|skype:[\w.]+\?|spotify:\w+:|view-source:)/i,
]

function hasShortScheme(text: string): boolean {
  return shortSchemes.some((scheme) => scheme.test(text))
}

function hasScheme(text: string): boolean {
  return /^[a-z][a-z\d+.-]*:\/\//i.test(text) || hasShortScheme(text)
}

/** A link that was broken over several lines, in one piece. Any other text stays as it is. */
export function joinBrokenLink(pasted: string): string {
  // Chats and documents put signs around a link that nobody sees.
  const text = pasted.replace(/^\p{Cf}+|\p{Cf}+$/gu, '')
  const lines = text.split('\n').map((line) => line.trim())
  const [first = '', ...others] = lines.filter((line) => line !== '')
  const isLink = first.includes('/') && !/\s/.test(first) && findAddress(first) === first
  const isBroken = others.length > 0 && others.every((line) => /^(?!\w+:\/\/)[!-~]+$/.test(line))
  return isLink && isBroken ? first + others.join('') : text
}

/** https first, with http behind it: nobody types the scheme. */
export function buildPageRequest(text: string): PageRequest {
  const typed = findAddress(text)
  // Somebody else has called it an address, such as a bookmark.
  if (typed === undefined) return { url: text.trim() }
  if (hasScheme(typed)) return { url: typed }
  const host = parseHostLikeInput(typed)
  if (!host) return { url: `https://${typed}` }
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
