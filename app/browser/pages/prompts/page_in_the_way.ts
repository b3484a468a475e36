import type { VexlanWebViewController } from '../../../webview/page_view.ts'

/** Another page that lets this one do nothing: those of one site share a process. */
export interface PageInTheWay {
  readonly title: string
  /** Ends what it computes, and leaves all pages as they are. */
  endScript(): Promise<void>
}
type FindPageInTheWay = (page: VexlanWebViewController) => Promise<PageInTheWay | undefined>

let find: FindPageInTheWay = async () => undefined

/** For whoever lets pages work that the person doesn't see. */
export function findPageInTheWayWith(finder: FindPageInTheWay): void {
  find = finder
}

export function pageInTheWayOf(page: VexlanWebViewController): Promise<PageInTheWay | undefined> {
  return find(page)
}
