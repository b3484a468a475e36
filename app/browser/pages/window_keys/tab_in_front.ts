import { atom } from 'jotai'
import { glassModalStack } from '../../../design/overlays/overlay_stack.ts'
import { store } from '../../../platform/store.ts'
import { workspaceDestinationProvider } from '../../scene/scene_state.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'

/** None while a page over the workspace hides it, or the cards of all tabs are shown. */
export const tabIdInFrontProvider = atom((get) => {
  get(glassModalStack.entriesProvider)
  const isHidden = glassModalStack.hasPage || get(workspaceDestinationProvider) === 'overview'
  return isHidden ? undefined : get(activeTabIdProvider)
})

/** Whom a key or a gesture means. */
export function tabInFront(): BrowserTabRuntime | undefined {
  return findTab(store.get(tabIdInFrontProvider) ?? '')
}
