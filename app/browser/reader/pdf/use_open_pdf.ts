import { Calculator } from 'lucide-react'
import type { PDFDocumentProxy } from 'pdfjs-dist'
import { type RefObject, useLayoutEffect, useState } from 'react'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { pair } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { logWarning } from '../../../telemetry/app_logger.ts'
import { bottomBar } from '../../chrome/bottom_bar_controller.ts'
import { browserPageFindService } from '../../find/page_find_service.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { shownUrl } from '../../tabs/tab_state.ts'
import { presentationProvider } from '../presentation/presentation.ts'
import { keepReading } from './kept_reading.ts'
import { reloadPdf } from './load_pdf.ts'
import { nameTab } from './name_tab.ts'
import { findPdfFile, openPdfFile } from './open_pdf_file.ts'
import type { PdfDocument } from './pdf_document.ts'
import { putEntries } from './pdf_entries.ts'
import { openPdfLink } from './pdf_links.ts'
import { PdfView } from './pdf_view.ts'

export interface PasswordQuestion {
  /** There was one already. */
  readonly isWrong: boolean
  answer(password: string): void
}

interface OpenPdfOptions {
  readonly document: PdfDocument
  /** None while another tab is in front. */
  readonly file: string | undefined
  readonly tabId: string
  readonly container: RefObject<HTMLDivElement | null>
}

/** Nobody runs the scripts of documents, and whoever counts on them would send a form with wrong sums. */
function tellOfSums(document: PDFDocumentProxy, pages: HTMLElement, signal: AbortSignal): void {
  const tell = async () => {
    const fields = await document.getCalculationOrderIds()
    if (fields?.length)
      showBrowserToast(
        Calculator,
        pair(
          '此表单不会自动计算，请自行填写合计。',
          'This form doesn’t add up by itself here. Please fill in its sums.',
        ),
      )
  }
  pages.addEventListener('change', () => void tell().catch(() => {}), { once: true, signal })
}

/** Has the document open in the container for as long as there is a file to open. */
export function useOpenPdf({
  document,
  file,
  tabId,
  container,
}: OpenPdfOptions): PasswordQuestion | undefined {
  const [question, setQuestion] = useState<PasswordQuestion>()
  useLayoutEffect(() => {
    if (file === undefined) return
    const ending = new AbortController()
    const { signal } = ending
    const askForPassword = async (isWrong: boolean) => {
      if (!isWrong && document.password !== undefined) return document.password
      const { promise, resolve } = Promise.withResolvers<string>()
      setQuestion({ isWrong, answer: resolve })
      const password = await promise
      setQuestion(undefined)
      document.password = password
      return password
    }
    let stopKeeping = () => {}
    const open = async () => {
      const found = await findPdfFile(file)
      const tab = findTab(tabId)
      if (signal.aborted || !tab) return
      if (!found) return reloadPdf(tab)
      const onLost = () => reloadPdf(tab)
      const pdf = await openPdfFile(found, { signal, url: shownUrl(tab.state), askForPassword, onLost })
      const { place, entries } = document
      await putEntries(pdf.document, entries)
      signal.throwIfAborted()
      if (!container.current) return pdf.close()
      // It may be closed again by then.
      nameTab(tab, document, pdf).catch(() => {})
      document.view = new PdfView({
        container: container.current,
        pdf,
        place,
        entries,
        field: document.field,
        openLink: (link) => openPdfLink(tab, link),
        print: () => store.get(presentationProvider).print?.(),
        onFailed: () => document.fail('damaged'),
        onJump: () => bottomBar.settle('expanded', 'instant'),
      })
      stopKeeping = keepReading(tab, document, container.current)
      document.view.search.report = (result) => browserPageFindService.report(tabId, result)
      if (entries.length === 0) tellOfSums(pdf.document, container.current, signal)
      if (document.query) void document.view.search.resume(document.query)
    }
    open().then(takeKeyboard, (error) => {
      if (signal.aborted) return
      if (!findTab(tabId)?.isPrivate) logWarning('pdf_open_failed', { scope: 'PdfViewer', error })
      document.fail('damaged')
    })
    /** It scrolls with the keys at once, unless somebody types elsewhere. */
    function takeKeyboard(): void {
      const { activeElement } = globalThis.document
      const isFree = !activeElement || activeElement.matches('body, controlledframe')
      const isDue = document.isKeyboardDue && !activeElement?.matches('input, textarea')
      if (isFree || isDue) document.view?.focus()
      document.isKeyboardDue = false
    }
    return () => {
      stopKeeping()
      const { view } = document
      if (view) {
        document.goOnFrom({ place: view.place, entries: view.entries.all })
        document.field = view.fieldInHand
        document.picture = view.takePicture()
        document.query = view.search.query
      }
      document.view = undefined
      ending.abort()
      view?.close()
    }
  }, [document, file, tabId, container])
  return question
}
