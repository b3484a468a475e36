import { within } from '../../userscripts/runtime/time_limit.ts'
import type { VexlanWebViewController } from '../../webview/page_view.ts'
import { askToClosePages } from '../pages/prompts/leave_page_prompt.tsx'
import { findTab } from '../tabs/open_tabs.ts'

/** Nobody waits longer for a page that they want to close. */
const patienceMs = 1500

/** Whether its page would ask before it goes. */
export async function holdsChanges(tabId: string): Promise<boolean> {
  const page = findTab(tabId)?.page
  return page !== undefined && (await hostIfHeld(page)) !== undefined
}

/** Whether the tabs may close: the person is asked once about all pages that hold something unsaved. */
export async function mayClose(tabIds: readonly string[]): Promise<boolean> {
  const pages = tabIds.flatMap((tabId) => findTab(tabId)?.page ?? [])
  const hosts = await Promise.all(pages.map(hostIfHeld))
  const held = hosts.filter((host) => host !== undefined)
  return held.length === 0 || askToClosePages(held)
}

async function hostIfHeld(page: VexlanWebViewController): Promise<string | undefined> {
  const isHeld = await within(patienceMs, page.holdsChanges()).catch(() => false)
  return isHeld ? URL.parse(page.getUrl() ?? '')?.host : undefined
}
