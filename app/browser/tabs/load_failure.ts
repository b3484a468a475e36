import type {
  WebResourceError,
  WebResourceErrorType,
  WebResourceRequest,
} from '../../../protocol/web_view/web_view.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { currentEntry, type TabNavigationHistory } from './navigation_history.ts'
import { isSameNavigationTarget } from './navigation_targets.ts'
import type { PageRequest } from './page_errand.ts'

/**
 * What has ended a page that was there. With the tab's sleep goes what was sent and has got no answer. An answer that has come
 * may not be kept.
 */
export type PageEnd = 'crash' | 'person' | 'sleep' | 'answered'

/** Why a tab shows no page. */
export class PageLoadFailure extends Error {
  readonly request: WebResourceRequest
  readonly error: WebResourceError
  readonly endedBy: PageEnd | undefined
  readonly atMs = performance.now()

  constructor(request: WebResourceRequest, error: WebResourceError, endedBy?: PageEnd) {
    super(describeLoadFailure(request, error))
    this.name = 'PageLoadFailure'
    this.request = request
    this.error = error
    this.endedBy = endedBy
  }
}

/** The page was there, and its process has ended. */
export function failureOfLostPage(url: string, endedBy: PageEnd): PageLoadFailure {
  const error = {
    description: 'The page renderer stopped. Reload to try again.',
    type: 'UNKNOWN',
  } as const
  return new PageLoadFailure({ url, isForMainFrame: true }, error, endedBy)
}

/** Why a tab without a live page shows none where it stands, even if somebody looks. */
export function failureAsleep(history: TabNavigationHistory): PageLoadFailure | undefined {
  const { url, isUnanswered, isAnswerLost } = currentEntry(history) ?? {}
  if (url === undefined || !(isUnanswered || isAnswerLost)) return undefined
  const description = isAnswerLost ? 'The answer to the form is gone.' : 'The form has got no answer.'
  const request = { url, isForMainFrame: true, method: 'POST' }
  return new PageLoadFailure(request, { description, type: 'UNKNOWN' }, isAnswerLost ? 'answered' : 'sleep')
}

/** Whether nobody knows of a form that it has arrived. */
export function isUnanswered({ request, error }: PageLoadFailure): boolean {
  // That one has been answered before.
  return (request.method ?? 'GET') !== 'GET' && error.description !== 'ERR_CACHE_MISS'
}

export function describeLoadFailure(request: WebResourceRequest, error: WebResourceError): string {
  const [description, url] = [error.description.trim(), request.url.trim()]
  if (description !== '') return url === '' ? description : `${description} (${url})`
  return url === ''
    ? currentTranslations().browser.workspace.webViewLoadFailed
    : pair(`网页加载失败：${url}`, `Could not load webpage: ${url}`)
}

/** What a server does that speaks no encryption, or that is not there at all. */
const withoutEncryption: readonly WebResourceErrorType[] = [
  'CANNOT_CONNECT_TO_HOST',
  'NETWORK_CONNECTION_LOST',
  'IO',
  'TIMEOUT',
  'FAILED_SSL_HANDSHAKE',
  'SECURE_CONNECTION_FAILED',
]

/** What to load in place of a failed address when only we had chosen the way, with encryption or without, or had taken it for one. */
export function otherWay(
  { url, fallbackUrl, searchUrl }: PageRequest,
  request: WebResourceRequest,
  { type, description }: WebResourceError,
): string | undefined {
  // A server with a wrong certificate does encrypt: somebody may stand in between.
  const isCertificateWrong = description.startsWith('ERR_CERT_')
  const isAskedFor =
    (request.method ?? 'GET').toUpperCase() === 'GET' && isSameNavigationTarget(request.url, url)
  if (type === 'HOST_LOOKUP') return isAskedFor ? searchUrl : undefined
  // Tried because the secure way was silent: whoever refuses this one is there, and only slow.
  const isThere = !url.startsWith('http:') || description.startsWith('ERR_CONNECTION_REFUSED')
  const isOtherWayOpen = isThere && !isCertificateWrong && withoutEncryption.includes(type)
  return isAskedFor && isOtherWayOpen ? fallbackUrl : undefined
}
