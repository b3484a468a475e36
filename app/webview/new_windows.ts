import { isPageAddress } from '../../protocol/page_address.ts'
import { type NewWindow, type NewWindowDetails, pageViewCommands } from '../../protocol/page_views.ts'
import type { CreateWindowAction } from '../../protocol/web_view/web_view.ts'
import { callHost } from '../platform/host_channels.ts'
import { isExtensionLink } from '../platform/link_checks.ts'
import type { PageElement } from './page_layer.ts'
import type { VexlanWebViewController } from './page_view.ts'
import { charsetOf } from './sent_names.ts'
import type { WebViewEvents } from './web_view_events.ts'

/** A window that a page has opened, until an element takes it. */
export interface OpenedWindow {
  readonly partition: string
  /** Nothing is on its way into it: what stands there is what its opener has written. */
  readonly isBlank: boolean
  /** In which letters the page is written that has opened it. */
  openerCharset(): Promise<string | undefined>
  attach(element: PageElement): void
  discard(): void
}

export interface NewWindowEvent extends Event {
  readonly windowId: number
  readonly targetUrl: string
  readonly name: string
  readonly initialWidth: number
  readonly initialHeight: number
  readonly partition: string
  readonly windowOpenDisposition: WindowDisposition
  readonly window: OpenedWindow
}

/** How the person or the page wants a new window to open. */
type WindowDisposition =
  'new_foreground_tab' | 'new_background_tab' | 'new_popup' | 'new_window' | (string & {})

export interface WindowManner {
  readonly disposition: WindowDisposition
  /** The page that opens it can write into it until its own page is there. */
  readonly hasOpener: boolean
}

/** Shows the window to whoever has opened the view, and closes it for the page when nobody wants it. */
export async function offerNewWindow(
  view: VexlanWebViewController,
  callbacks: Partial<WebViewEvents>,
  event: NewWindowEvent,
): Promise<void> {
  // Else the engine closes the new window at the end of this turn.
  event.preventDefault()
  const { windowId, targetUrl, initialWidth, initialHeight, windowOpenDisposition } = event
  const { hasGesture, hasOpener } = await describe(view.id, { windowId, url: targetUrl })
  const { supportMultipleWindows, javaScriptCanOpenWindowsAutomatically } = view.getSettings()
  if (!hasGesture && !javaScriptCanOpenWindowsAutomatically) return event.window.discard()
  if (!isPageAddress(targetUrl) && !isExtensionLink(targetUrl)) {
    // Another program's: there would never be anything to see in the window.
    event.window.discard()
    await callbacks.shouldOverrideUrlLoading?.(view, {
      hasGesture,
      isForMainFrame: true,
      request: { url: targetUrl },
    })
    return
  }
  if (!supportMultipleWindows) {
    event.window.discard()
    await view.loadUrl({ url: targetUrl })
    return
  }
  const action: CreateWindowAction = {
    hasGesture,
    isDialog: windowOpenDisposition === 'new_popup',
    isForMainFrame: true,
    request: { url: targetUrl },
    windowFeatures: { width: initialWidth, height: initialHeight },
    windowId,
  }
  keep(view, event)
  const isTaken = await callbacks.onCreateWindow?.(view, action, {
    disposition: windowOpenDisposition,
    hasOpener,
  })
  if (!isTaken) discardOpenedWindow(windowId)
}

/** The page that has opened it may be gone by now, and then nobody can say who wanted it. */
async function describe(viewId: number, newWindow: NewWindow): Promise<NewWindowDetails> {
  return callHost(pageViewCommands.describeNewWindow, { viewId, newWindow }).catch(() => ({
    hasGesture: false,
    hasOpener: false,
  }))
}

const opened = new Map<number, OpenedWindow>()

function keep(
  opener: VexlanWebViewController,
  { windowId, partition, targetUrl, window }: NewWindowEvent,
): void {
  opened.set(windowId, {
    partition,
    isBlank: /^(about:blank(#.*)?)?$/.test(targetUrl),
    openerCharset: () => charsetOf(opener),
    attach: (element) => window.attach(element),
    discard: () => window.discard(),
  })
}

export function takeOpenedWindow(windowId: number): OpenedWindow | undefined {
  const window = opened.get(windowId)
  opened.delete(windowId)
  return window
}

/** Nobody will show it: the page that has opened it sees it closed. */
function discardOpenedWindow(windowId: number): void {
  takeOpenedWindow(windowId)?.discard()
}
