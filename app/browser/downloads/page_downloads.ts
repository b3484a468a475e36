import { chooseDownloadFileName } from '../../../protocol/download_name.ts'
import { DownloadContentSource, type DownloadCreateOutcome } from '../../../protocol/downloads.ts'
import { pageViewCommands } from '../../../protocol/page_views.ts'
import type { DownloadStartRequest } from '../../../protocol/web_view/web_view.ts'
import type { OperationResult } from '../../core_bridge/runtime/repository_support.ts'
import { showFailureToast } from '../../design/overlays/toasts.ts'
import { describeErrorForUser } from '../../l10n/error_messages.ts'
import { pair } from '../../l10n/l10n.ts'
import { callHost } from '../../platform/host_channels.ts'
import type { PageFile } from '../../webview/page_files.ts'
import type { VexlanWebViewController } from '../../webview/page_view.ts'
import type { WebViewQuestions } from '../../webview/web_view_events.ts'
import { holderOf } from '../pages/prompts/page_prompts.ts'
import { resolveInternalPage } from '../tabs/internal_pages.ts'
import { currentUrl } from '../tabs/navigation_history.ts'
import { tabPageAnswers } from '../tabs/page_services.ts'
import { leaveEmptyTab } from '../workspace/workspace.ts'
import { afterQuestions, askToDownload, hasDeclined, type QuestionPlace } from './ask_to_download.tsx'
import { refreshDownloads } from './download_list.ts'
import { browserDownloadService } from './download_service.ts'
import { tellDownloadStarted } from './show_download_manager.tsx'

interface DownloadsOfPage {
  readonly isPrivate: boolean
  /** Where the person is asked about a file of the page. */
  readonly placeFor: (page: VexlanWebViewController) => QuestionPlace | undefined
}

/** Whatever no other feature wants of a page's files is the person's, if they say so. */
export function offerDownloads({
  isPrivate,
  placeFor,
}: DownloadsOfPage): Pick<WebViewQuestions, 'onDownloadStartRequest'> {
  let isAskingUnasked = false
  return {
    async onDownloadStartRequest(page, request, file) {
      // A page that nobody has clicked must not keep them busy.
      if (file.isUnasked && (isAskingUnasked || hasDeclined({ page, wish: file.wish }))) return undefined
      if (file.isUnasked) isAskingUnasked = true
      try {
        const place = placeFor(page)
        const isWanted = await askToDownload(request, { page, wish: file.wish, place })
        if (!isWanted) return { action: 'CANCEL', handled: true }
        await downloadOffered(request, file, { pageUrl: page.getUrl(), isPrivate, place })
        return { handled: true }
      } finally {
        if (file.isUnasked) isAskingUnasked = false
      }
    },
  }
}

tabPageAnswers.add('downloads', (tab) =>
  offerDownloads({
    isPrivate: tab.isPrivate,
    placeFor: (page) => {
      const seen = leaveEmptyTab(tab, page)
      // No page comes of a file: what was there before is in front again.
      const isLeaving = seen.navigation.leaveFailedWay()
      const isCovered = resolveInternalPage(currentUrl(seen.state.history)) !== 'webView'
      return isLeaving || isCovered || !seen.page ? undefined : { holder: holderOf(seen), page: seen.page }
    },
  }),
)

/** Another site hears only where the page lies. */
export function referrerFor(url: string, pageUrl = ''): string | undefined {
  const page = URL.parse(pageUrl)
  if (!page || !/^https?:$/.test(page.protocol)) return undefined
  const isSameSite = page.origin === URL.parse(url)?.origin
  return isSameSite ? page.href.replace(/#.*/, '') : `${page.origin}/`
}

interface OfferedFrom {
  readonly pageUrl: string | undefined
  readonly isPrivate: boolean
  readonly place?: QuestionPlace | undefined
}

export async function downloadOffered(
  request: DownloadStartRequest,
  file: Pick<PageFile, 'take'>,
  { pageUrl, isPrivate, place }: OfferedFrom,
): Promise<void> {
  const { url, userAgent, mimeType, contentLength, contentDisposition, textEncodingName } = request
  const referrer = referrerFor(url, pageUrl)
  const saved = await file.take()
  const headers = Object.entries({ 'User-Agent': userAgent, Referer: referrer }).flatMap(([name, value]) =>
    value?.trim() ? [{ name, value: value.trim() }] : [],
  )
  const created =
    saved &&
    (await browserDownloadService.createDownload({
      url,
      fileName: chooseDownloadFileName({
        ...request,
        suggestedFilename: request.suggestedFilename || (/^https?:/i.test(url) ? undefined : saved.name),
      }),
      mimeType,
      expectedBytes: contentLength < 0 ? undefined : contentLength,
      headers,
      contentSource: DownloadContentSource.of.file({ field0: saved.file }),
      contentDisposition,
      textEncoding: textEncodingName,
      isPrivate,
    }))
  if (!tellCreated(created, place) && saved) void callHost(pageViewCommands.dropFile, saved.file)
}

/** Answers whether there is a download now; else the person learns why not. */
export function tellCreated(
  created: OperationResult<DownloadCreateOutcome> | undefined,
  place?: QuestionPlace,
): boolean {
  if (created?.outcome === 'success' && created.value.tag === 'claimed') {
    const record = created.value.field0
    void refreshDownloads()
    void afterQuestions(place).then(() => tellDownloadStarted(record))
    return true
  }
  const reason = created?.outcome === 'failure' ? describeErrorForUser(created.error) : undefined
  showFailureToast(reason ?? pair('无法下载此文件', 'This file could not be downloaded'))
  return false
}
