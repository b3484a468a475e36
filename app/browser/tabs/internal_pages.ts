import { internalPages } from '../../platform/link_checks.ts'

export const homeUrl = 'vexlan://home'

/** Which surface shows an address: the tab's live page or one of our own pages. */
export type InternalPageTarget =
  | 'webView'
  | 'home'
  | 'onboarding'
  | 'pdfViewer'
  | 'version'
  | 'updates'
  | 'bookmarks'
  | 'history'
  /** A page of an extension, which has its own address. */
  | 'extension'
  /** Ours, but none that there is. */
  | 'unknownInternal'

/** Only the host counts: a page may take a query or a fragment. */
export function resolveInternalPage(url: string): InternalPageTarget {
  if (/^\s*chrome-extension:/i.test(url)) return 'extension'
  // Asked again and again, also for addresses of two million letters.
  if (!/^\s*vexlan:/i.test(url)) return 'webView'
  const parsed = URL.parse(url.trim())
  const page = internalPages.find((name) => name === parsed?.host)
  return page === 'pdf-viewer' ? 'pdfViewer' : (page ?? 'unknownInternal')
}
