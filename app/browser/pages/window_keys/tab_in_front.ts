import { glassModalStack } from '../../../design/overlays/overlay_stack.ts'
import { store } from '../../../platform/store.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'

/** Whom a key or a gesture means. None while a page over the workspace hides it. */
export function tabInFront(): BrowserTabRuntime | undefined {
  return glassModalStack.hasPage ? undefined : findTab(store.get(activeTabIdProvider) ?? '')
}
