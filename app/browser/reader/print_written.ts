import { Printer } from 'lucide-react'
import { pageViewCommands } from '../../../protocol/page_views.ts'
import { presentActionError } from '../../design/overlays/action_errors.ts'
import { onBackBelowOverlays } from '../../design/overlays/back_dispatcher.ts'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { callHost } from '../../platform/host_channels.ts'
import { store } from '../../platform/store.ts'
import { pageLayer } from '../../webview/page_layer.ts'
import { enterUnseenSession } from '../../webview/partitions.ts'
import { askInFront, forgetPrintQuestion, type PrintQuestion } from '../pages/print_questions.ts'
import { tabIdInFrontProvider } from '../pages/window_keys/tab_in_front.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { activeTabIdProvider } from '../workspace/workspace.ts'

/** An empty page that nobody sees. */
export interface PrintedPage {
  /** Aborts once the person has answered, has called it off or prints something else there. */
  readonly lifetime: AbortSignal
  /** Nothing is printed. */
  end(): void
  /** Runs a function there, which knows nothing but what it is given, and answers what it gives. */
  run<Values extends readonly unknown[], Given>(
    work: (...values: Values) => Given,
    ...values: Values
  ): Promise<Given | undefined>
}

/** By tab. There until the person has answered: the engine draws what they choose from it. */
const closings = new Map<string, () => void>()

/**
 * Asks the person how to print what `write` puts on an empty page: our own window would be printed with its toolbars.
 * They may go to another tab meanwhile, and are asked when they come back.
 */
export async function printWritten(
  title: string,
  write: (page: PrintedPage) => Promise<void>,
): Promise<void> {
  const tabId = store.get(activeTabIdProvider) ?? ''
  closings.get(tabId)?.()
  const { partition, leave } = enterUnseenSession()
  const page = pageLayer.open(partition)
  const ending = new AbortController()
  const endNotice = showNotice(tabId)
  const question: PrintQuestion = {
    tabId,
    ask(signal) {
      closeWhenAnswered(close, AbortSignal.any([signal, ending.signal])).catch(fail)
      run(printWhenDecoded, title).catch(fail)
    },
  }
  const close = () => {
    if (ending.signal.aborted) return
    ending.abort()
    closings.delete(tabId)
    forgetPrintQuestion(question)
    endNotice()
    endEscape()
    pageLayer.close(page)
    leave()
  }
  const fail = async (error: unknown) => {
    if (ending.signal.aborted) return
    close()
    await presentActionError(error, currentTranslations().browser.pageMenu.popup.print)
  }
  const endEscape = onBackBelowOverlays((cause) => {
    if (cause !== 'escape' || store.get(tabIdInFrontProvider) !== tabId) return false
    close()
    return true
  })
  closings.set(tabId, close)
  findTab(tabId)?.lifetime.addEventListener('abort', close, { signal: ending.signal })
  const loaded = new Promise((resolve) => page.addEventListener('loadstop', resolve, { once: true }))
  const run: PrintedPage['run'] = async (work, ...values) => {
    await loaded
    if (ending.signal.aborted) return undefined
    const [given] = await page.executeScript({ code: `(${work})(...${JSON.stringify(values)})` })
    return (given ?? undefined) as ReturnType<typeof work> | undefined
  }
  try {
    pageLayer.place(page, { left: 0, top: 0, width: 600, height: 600, order: -1, isUnseen: true })
    pageLayer.setInert(page, true)
    page.src = 'data:text/html,<!doctype html><style>body { margin: 0 } img { display: block }</style>'
    void loaded.then(() => ending.signal.aborted || pageLayer.drawAnew(page))
    await write({ lifetime: ending.signal, end: close, run })
    if (ending.signal.aborted) return
    endNotice()
    askInFront(question)
  } catch (error) {
    await fail(error)
  }
}

/** Only where it is printed. */
function showNotice(tabId: string): () => void {
  let end = () => {}
  const follow = () => {
    end()
    const isSeen = store.get(tabIdInFrontProvider) === tabId
    end = isSeen
      ? showBrowserToast(Printer, pair('正在准备打印…', 'Getting ready to print…'), { stays: true })
      : () => {}
  }
  const unfollow = store.sub(tabIdInFrontProvider, follow)
  follow()
  return () => {
    unfollow()
    end()
  }
}

/** A file that is printed to is called after the page. What lies on it may print itself. */
function printWhenDecoded(title: string): void {
  document.title = title
  void Promise.allSettled([...document.images].map((image) => image.decode())).then(() => {
    if (dispatchEvent(new Event('print', { cancelable: true }))) print()
  })
}

async function closeWhenAnswered(close: () => void, signal: AbortSignal): Promise<void> {
  for (const isOpen of [false, true]) {
    while (!signal.aborted && (await callHost(pageViewCommands.hasPrintQuestion)) === isOpen)
      await new Promise((resolve) => setTimeout(resolve, lookAgainMs))
  }
  if (!signal.aborted) close()
}

const lookAgainMs = 200
