import type { Getter } from 'jotai'
import { selectAtom } from 'jotai/utils'
import type { ContentBlockingStats } from '../../webview/protection/page_protection.ts'
import { browserTabProvider, findTab } from './open_tabs.ts'
import { type BrowserTabState, shownUrl } from './tab_state.ts'

/** What a person is told of the trackers of a page. */
export interface TrackingProtectionReport {
  readonly enabled: boolean
  /** Also of the pages that the tab has shown before. */
  readonly totalBlocked: number
  readonly blockedEventCount: number
  /** Of the events counted above, the ones seen first in front. */
  readonly blockedByHost: ReadonlyMap<string, number>
}

/** Read inside a provider, which then answers anew for every page that the tab shows. None without a live page. */
export function readTabTrackingProtectionReport(
  get: Getter,
  tabId: string,
): TrackingProtectionReport | undefined {
  get(selectAtom(browserTabProvider(tabId), loadOf))
  const page = findTab(tabId)?.page
  return page && trackingProtectionReport(page.protection.blockedTrackers)
}

function loadOf(state: BrowserTabState): string {
  return `${shownUrl(state)} ${state.isLoading}`
}

export function trackingProtectionReport({
  enabled,
  totalBlocked,
  events,
}: ContentBlockingStats): TrackingProtectionReport {
  const byHost = Map.groupBy(events, ({ uri }) => URL.parse(uri)?.hostname || uri)
  const counts = [...byHost].map(([host, ofHost]) => [host, ofHost.length] as const)
  return { enabled, totalBlocked, blockedEventCount: events.length, blockedByHost: new Map(counts) }
}
