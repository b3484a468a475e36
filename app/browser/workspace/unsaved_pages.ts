import { within } from '../../platform/time_limit.ts'
import { askToClosePages, type HeldPage } from '../pages/prompts/leave_page_prompt.tsx'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { currentEntry } from '../tabs/navigation_history.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { ownPageLoads } from '../tabs/own_page_loads.ts'
import { pageOf } from '../tabs/tab_state.ts'

/** Nobody waits longer for a page that they want to close. */
const patienceMs = 1500

/** Whether the tab's page would ask before it goes. */
export async function holdsChanges(tabId: string): Promise<boolean> {
  return (await pagesHeld([tabId])).length > 0
}

/** Whether the tabs may close: the person is asked once about all pages that hold something unsaved. */
export async function mayClose(tabIds: readonly string[]): Promise<boolean> {
  return (await tabsKept(tabIds)).length === 0
}

/** Those with something unsaved, unless the person lets them go. */
export async function tabsKept(
  tabIds: readonly string[],
  { comeBack = false } = {},
): Promise<readonly string[]> {
  const held = await pagesHeld(tabIds, comeBack)
  const mayGo = held.length === 0 || (await askToClosePages(held))
  return mayGo ? [] : held.map(({ tabId }) => tabId)
}

interface PageOfTab extends HeldPage {
  readonly tabId: string
}

/** By what the person knows them by. One of our own may stand in front of a live one. */
async function pagesHeld(tabIds: readonly string[], comeBack = false): Promise<readonly PageOfTab[]> {
  const tabs = tabIds.flatMap((tabId) => findTab(tabId) ?? [])
  const asked = tabs.flatMap((tab) => {
    const page = pageOf(tab.state)
    const title = currentEntry(tab.state.history)?.title?.trim()
    const comesBack = comeBack && !tab.isPrivate
    return [
      { tabId: tab.id, site: hostIfHeld(tab), title: page === 'webView' ? title : undefined },
      { tabId: tab.id, site: ownPageLoads.get(page)?.holdsChanges?.(tab, comesBack), title },
    ]
  })
  const answers = asked.map(async ({ tabId, site: asking, title }) => {
    const site = await within(patienceMs, Promise.resolve(asking)).catch(() => undefined)
    return site === undefined ? [] : [{ tabId, site, title: title === site ? undefined : title }]
  })
  return (await Promise.all(answers)).flat()
}

async function hostIfHeld({ page }: BrowserTabRuntime): Promise<string | undefined> {
  return (await page?.departure.holdsChanges()) ? URL.parse(page?.getUrl() ?? '')?.host : undefined
}
