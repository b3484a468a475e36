import type { ExtensionCaller } from '../../../../protocol/extension_runtime.ts'
import type { BrowserTabRuntime } from '../../../browser/tabs/browser_tab.ts'
import { homeUrl } from '../../../browser/tabs/internal_pages.ts'
import { findTab } from '../../../browser/tabs/open_tabs.ts'
import {
  type CommandResult,
  currentWindow,
  type WorkspaceGraph,
  type WorkspaceWindow,
  windowById,
  workspaceGraphProvider,
} from '../../../browser/workspace/workspace.ts'
import { store } from '../../../platform/store.ts'
import { activeTabFor } from './active_tab.ts'
import { tabNumbers, windowNumbers } from './numbers.ts'
import { mayKnow } from './tab_record.ts'

export const graph = (): WorkspaceGraph => store.get(workspaceGraphProvider)
/** What extensions call the window that they don't want to name. */
export const currentWindowNumber = -2

/** Whether a private window is in front, an extension that knows none must not notice. */
export function frontWindow({
  isAllowedInPrivate,
}: Pick<ExtensionCaller, 'isAllowedInPrivate'>): WorkspaceWindow | undefined {
  const front = currentWindow(graph())
  return isAllowedInPrivate || front?.type !== 'private'
    ? front
    : graph().windows.find(({ type }) => type === 'normal')
}

/** A tab that the extension may know of. Without a number, the one in front. */
export function tabOf(caller: ExtensionCaller, number: number | null | undefined): BrowserTabRuntime {
  const front = number == null ? frontWindow(caller) : undefined
  const id = front ? activeTabFor(caller.id, front) : tabNumbers.idOf(number)
  const tab = findTab(id ?? '')
  if (!tab || !mayKnow(caller, tab)) throw new Error(`No tab with id: ${number}.`)
  return tab
}

export function windowOf(caller: ExtensionCaller, number = currentWindowNumber): WorkspaceWindow {
  if (number === currentWindowNumber) {
    const front = frontWindow(caller)
    if (front) return front
    throw new Error('No active browser window.')
  }
  const window = windowById(graph(), windowNumbers.idOf(number) ?? '')
  // Of a private one it doesn't even learn that it is there.
  if (!window || (window.type === 'private' && !caller.isAllowedInPrivate))
    throw new Error(`No browser window ${number}.`)
  return window
}

/**
 * Web pages and those of the extension itself: everything else belongs to the person or to the browser. Extensions know
 * the start page as an empty one, and bring it back as such.
 */
export function checkAddress({ id }: ExtensionCaller, given: string): string {
  const url = URL.parse(given.trim(), `chrome-extension://${id}/`)
  if (url?.protocol === 'chrome-extension:' && url.host === id) return url.href
  if (url?.href === 'about:blank') return homeUrl
  if (url?.protocol !== 'http:' && url?.protocol !== 'https:')
    throw new Error(`Extensions can't open ${given}`)
  return url.href
}

export function finish<T>(result: CommandResult<T>, failure: string, skipped: string): T {
  if (result.outcome === 'success') return result.value
  if (result.outcome === 'failure') throw new Error(`${failure}: ${(result.error as Error).message}`)
  throw new Error(skipped)
}
