import { store } from '../../../platform/store.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'

/** Whom a key or a gesture means. */
export function tabInFront(): BrowserTabRuntime | undefined {
  return findTab(store.get(activeTabIdProvider) ?? '')
}
