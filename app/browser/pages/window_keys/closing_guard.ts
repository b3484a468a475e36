import { closingWindow, windowKeys } from '../../../../protocol/host_channels.ts'
import { callHost, serveHost, tellHost } from '../../../platform/host_channels.ts'
import { within } from '../../../platform/time_limit.ts'
import { logError } from '../../../telemetry/app_logger.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import { allOpenTabs } from '../../tabs/open_tabs.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import { activateTab, tabsKept } from '../../workspace/workspace.ts'
import { tabInFront } from './tab_in_front.ts'
import { runWindowCommand } from './window_keys.ts'

/** They keep the key that closes a tab from us, and the engine takes it for our whole window then. */
const pagesThatKeepKeys = new WeakSet<VexlanWebViewController>()
/** So does a list of a page while it is open. */
const pagesWithOpenList = new WeakSet<VexlanWebViewController>()
let mayBeKey = false
/** Whoever closes a tab by a key lets go of it sooner. */
const heldMs = 1000

addTabPageService((tab) => ({
  onWebViewCreated(view) {
    view.onPageMessage('keepsKeys', () => void pagesThatKeepKeys.add(view))
    view.onPageMessage('listOpen', (isOpen) => noteList(view, isOpen === true))
    tab.pageLifetime.addEventListener('abort', () => noteList(view, false))
  },
  onPageCommitVisible(view) {
    pagesThatKeepKeys.delete(view)
    noteList(view, false)
  },
}))

function noteList(view: VexlanWebViewController, isOpen: boolean): void {
  if (isOpen === pagesWithOpenList.has(view)) return
  if (isOpen) pagesWithOpenList.add(view)
  else pagesWithOpenList.delete(view)
  tellHost(windowKeys.takeKeysOfList, isOpen)
}

// Pages take a moment to say whether they hold something unsaved, our own changes to be stored, and the host to find out
// whether it was the person. This event waits for nobody.
addEventListener('beforeunload', (event) => {
  event.preventDefault()
  const page = tabInFront()?.page
  mayBeKey = !!page?.hasKeyboard && (pagesThatKeepKeys.has(page) || pagesWithOpenList.has(page))
})

serveHost(closingWindow.onKept, () => {
  closeWindow().catch((error) => logError('window_not_closed', error, 'WindowKeys'))
})

async function closeWindow(): Promise<void> {
  const front = tabInFront()
  if (mayBeKey && (await isKeyHeld())) return runWindowCommand('closeTab')
  const tabIds = allOpenTabs().map(({ id }) => id)
  const kept = await tabsKept(tabIds, { comeBack: true })
  if (kept[0] === undefined) return callHost(closingWindow.close)
  // Whoever stays for a page wants to go on there.
  if (!kept.includes(front?.id ?? '')) await activateTab(kept[0])
}

/**
 * The engine doesn't say whether a key closes the window, its own button or the system. But a key is still down then, and
 * whoever takes the keyboard from the page hears what becomes of it.
 */
async function isKeyHeld(): Promise<boolean> {
  const page = document.activeElement as HTMLElement
  const heard = Promise.withResolvers<boolean>()
  const hear = ({ key, ctrlKey }: KeyboardEvent) => heard.resolve(ctrlKey || key === 'Control')
  for (const type of ['keydown', 'keyup'] as const) addEventListener(type, hear, { capture: true })
  page.blur()
  const isHeld = await within(heldMs, heard.promise).catch(() => false)
  for (const type of ['keydown', 'keyup'] as const) removeEventListener(type, hear, { capture: true })
  if (!isHeld) page.focus()
  return isHeld
}
