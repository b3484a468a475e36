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
  /** Ours, but none that there is. */
  | 'unknownInternal'

/** Only the host counts: a page may take a query or a fragment. */
export function resolveInternalPage(url: string): InternalPageTarget {
  const parsed = URL.parse(url.trim())
  if (parsed?.protocol !== 'vexlan:') return 'webView'
  const page = internalPages.find((name) => name === parsed.host)
  return page === 'pdf-viewer' ? 'pdfViewer' : (page ?? 'unknownInternal')
}
