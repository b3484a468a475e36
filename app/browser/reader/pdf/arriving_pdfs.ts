import { isToRead, pdfViewerUrl } from '../../../../protocol/pdf_address.ts'
import type { DownloadStartRequest } from '../../../../protocol/web_view/web_view.ts'
import { isWebAddress } from '../../../platform/link_checks.ts'
import { store } from '../../../platform/store.ts'
import type { PageFile } from '../../../webview/page_files.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { tabPageAnswers } from '../../tabs/page_services.ts'
import { surfaceUrl } from '../../tabs/tab_state.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'
import { documentTitle } from './document_title.ts'
import { nameUnseenTab } from './name_tab.ts'
import { prepareToOpenPdf } from './open_pdf_file.ts'
import { beginsAsPdf, PdfDocument } from './pdf_document.ts'
import { sharePdf } from './share_pdf.ts'
import { putPdf, shownPdf } from './tab_documents.ts'

/** Documents that a tab's page leads to are shown in the tab, with the one request that the page has made. */
tabPageAnswers.add('pdfDocuments', (tab) => {
  /** What the latest answer of a server seems to be, and where it belongs. */
  let coming: ComingAnswer | undefined
  let latest: { readonly url: string; readonly wish: number } | undefined
  const giveUp = () => {
    const document = shownPdf(tab)
    if (document?.content.state === 'asked') document.fail('noAnswer')
  }
  return {
    onNavigationResponse(_, { isForMainFrame, response }) {
      const { url = '', mimeType, statusCode = 200 } = response ?? {}
      if (!isForMainFrame || !isWebAddress(url)) return undefined
      const isPdf = isPdfDownload({ mimeType, url })
      const { comingPlace: place } = tab.navigation
      coming = { url, place, isPdf, isWanted: tab.navigation.sameWish() }
      return isPdfType(mimeType) && statusCode < 400 ? 'DOWNLOAD' : undefined
    },
    async onDownloadStartRequest(_, request, file) {
      const madeBy = isToRead(request.url) ? siteOf(request.url) : undefined
      // Who presses a link that saves goes on in the page.
      if (!madeBy && (file.isOnlyToSave || !isPdfDownload(request))) return undefined
      // One click can bring many, and only the first can be read here: the others would each take its place.
      if (latest?.wish === file.wish && shownPdf(tab))
        return latest.url === request.url ? { handled: true } : undefined
      const answer = coming && withoutPassage(coming.url) === withoutPassage(request.url) ? coming : undefined
      // Who has turned to something else meanwhile would be brought back to it.
      if (answer && !answer.isWanted()) return { handled: true }
      // Many files are only called so, and those are downloads like any other.
      if (!isPdfType(request.mimeType) && !(await beginsAsPdf(file))) {
        giveUp()
        return undefined
      }
      latest = { url: request.url, wish: file.wish }
      void show(tab, { request, file, place: answer?.place, madeBy })
      return { handled: true }
    },
    onLoadStop() {
      if (!coming?.isPdf) giveUp()
    },
  }
})

interface ComingAnswer {
  readonly url: string
  readonly place: number | undefined
  readonly isPdf: boolean
  /** The person has wanted nothing else since. */
  readonly isWanted: () => boolean
}

interface ArrivingPdf {
  readonly request: DownloadStartRequest
  readonly file: PageFile
  readonly place: number | undefined
  /** The site whose page has made it, where no server has it. */
  readonly madeBy: string | undefined
}

async function show(tab: BrowserTabRuntime, { request, file, place, madeBy }: ArrivingPdf): Promise<void> {
  prepareToOpenPdf()
  const title = documentTitle(request)
  const answer = file.isRepeatable && !madeBy ? undefined : crypto.randomUUID()
  const url = pdfViewerUrl({ kind: 'network', source: madeBy ?? request.url, title, answer })
  const document = new PdfDocument(file)
  const isThere = document.receive(file)
  // Loaded once more, it stays where it was read.
  const isShown = place !== undefined || surfaceUrl(tab.state) === url
  const before = isShown ? shownPdf(tab) : undefined
  const page = pageIn(request.url)
  if (before) document.goOnFrom(before)
  else if (page > 0) document.place = { page, offset: 0, zoom: 1 }
  const known = place === undefined ? undefined : tab.state.history.entries[place]
  tab.navigation.showArrived({ url, title: (known?.url === url && known.title) || title }, place)
  putPdf(tab, url, document)
  await isThere
  const { content } = document
  if (content.state === 'ready' && store.get(activeTabIdProvider) !== tab.id)
    nameUnseenTab(tab, document, content.file)
  // The engine names what would be saved by itself, and the person has chosen what a page has made.
  const isOffered =
    request.suggestedFilename !== undefined || /^\s*attachment\b/i.test(request.contentDisposition ?? '')
  // Whoever presses "Download" wants to have it, not only to see it. Loaded once more, it is there already.
  const isToKeep = isOffered && !madeBy && place === undefined && !file.isUnasked
  if (isToKeep && content.state === 'ready')
    await sharePdf({ url: request.url, title, file: content.file, isPrivate: tab.isPrivate })
}

const withoutPassage = (url: string) => url.split('#', 1)[0]

/** From zero: links lead to a page as `#page=3`. */
function pageIn(url: string): number {
  return Number(/#(?:.*&)?page=(\d{1,6})(?:&|$)/.exec(url)?.[1] ?? 1) - 1
}

export function isPdfType(type = ''): boolean {
  return type.split(';', 1).join().trim().toLowerCase() === 'application/pdf'
}

/** What the page itself has made stays with the engine. */
export function isPdfDownload({
  mimeType,
  suggestedFilename,
  url,
}: Pick<DownloadStartRequest, 'mimeType' | 'suggestedFilename' | 'url'>): boolean {
  const isNamed = [suggestedFilename?.trim(), URL.parse(url)?.pathname].some((name) =>
    /\.pdf$/i.test(name ?? ''),
  )
  return isWebAddress(url) && (isPdfType(mimeType) || isNamed)
}

function siteOf(blobUrl: string): string | undefined {
  const { origin = '' } = URL.parse(blobUrl) ?? {}
  return isWebAddress(origin) ? origin : undefined
}
