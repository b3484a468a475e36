import { Printer } from 'lucide-react'
import { presentActionError } from '../../design/overlays/action_errors.ts'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { type PageElement, pageLayer } from '../../webview/page_layer.ts'
import { enterUnseenSession } from '../../webview/partitions.ts'

/** An empty page that nobody sees. */
export interface PrintedPage {
  /** Aborts once the person has answered, or prints something else. */
  readonly lifetime: AbortSignal
  /** Nothing is printed. */
  end(): void
  /** Runs a function there, which knows nothing but what it is given, and answers what it gives. */
  run<Values extends readonly unknown[], Given>(
    work: (...values: Values) => Given,
    ...values: Values
  ): Promise<Given | undefined>
}

/** There until the person has answered: the engine draws what they choose from it. */
let closeLast = () => {}

/**
 * Asks the person how to print what `write` puts on an empty page: our own window would be printed with its toolbars.
 * They may leave what they print meanwhile.
 */
export async function printWritten(
  title: string,
  write: (page: PrintedPage) => Promise<void>,
): Promise<void> {
  closeLast()
  const { partition, leave } = enterUnseenSession()
  const page = pageLayer.open(partition)
  const ending = new AbortController()
  const endNotice = showBrowserToast(Printer, pair('正在准备打印…', 'Getting ready to print…'), {
    stays: true,
  })
  const close = () => {
    closeLast = () => {}
    ending.abort()
    endNotice()
    pageLayer.close(page)
    leave()
  }
  closeLast = close
  const run: PrintedPage['run'] = async (work, ...values) => {
    if (ending.signal.aborted) return undefined
    const [given] = await page.executeScript({ code: `(${work})(...${JSON.stringify(values)})` })
    return (given ?? undefined) as ReturnType<typeof work> | undefined
  }
  try {
    pageLayer.place(page, { left: 0, top: 0, width: 600, height: 600, order: -1, isUnseen: true })
    pageLayer.setInert(page, true)
    await untilLoaded(page, () => {
      page.src = 'data:text/html,<!doctype html><style>body { margin: 0 } img { display: block }</style>'
    })
    await write({ lifetime: ending.signal, end: close, run })
    if (ending.signal.aborted) return
    endNotice()
    closeWhenAnswered(close)
    await run(printWhenDecoded, title)
  } catch (error) {
    if (ending.signal.aborted) return
    close()
    await presentActionError(error, currentTranslations().browser.pageMenu.popup.print)
  }
}

/** A file that is printed to is called after the page. What lies on it may print itself. */
function printWhenDecoded(title: string): void {
  document.title = title
  void Promise.allSettled([...document.images].map((image) => image.decode())).then(() => {
    if (dispatchEvent(new Event('print', { cancelable: true }))) print()
  })
}

/** The question has the keyboard for as long as it is there. */
function closeWhenAnswered(close: () => void): void {
  const closeIfLast = () => {
    if (closeLast === close) close()
  }
  addEventListener('blur', () => addEventListener('focus', closeIfLast, { once: true }), { once: true })
}

async function untilLoaded(page: PageElement, load: () => unknown): Promise<void> {
  const loaded = new Promise((resolve) => page.addEventListener('loadstop', resolve, { once: true }))
  await load()
  await loaded
}
