import { closeCard } from '../browser/overview/overview_commands.ts'
import {
  isSceneAtRestProvider,
  openTab,
  showOverview,
  whenSceneRests,
  workspaceDestinationProvider,
} from '../browser/scene/scene.ts'
import { findTab } from '../browser/tabs/open_tabs.ts'
import { pageOf } from '../browser/tabs/tab_state.ts'
import { activeTabProvider, activeWindowProvider } from '../browser/workspace/workspace.ts'
import { store } from '../platform/store.ts'

/** So long the person sees where their tabs are. */
const overviewMs = 500

/** The way on for whoever has no bar to swipe from. */
export const leaveOnboarding = showOverview

/** Whatever way it goes to the overview, the introduction closes there, and the first tab comes to the front. */
store.sub(workspaceDestinationProvider, () => {
  const state = store.get(activeTabProvider)
  if (store.get(workspaceDestinationProvider) !== 'overview' || !state) return
  if (pageOf(state) === 'onboarding') void goOn(state.tab.id)
})

async function goOn(onboardingTabId: string): Promise<void> {
  await whenSceneRests()
  const window = store.get(activeWindowProvider)
  // The person has come back to it, or gone on to another tab.
  if (!isInOverview() || window?.activeTabId !== onboardingTabId) return
  await closeCard(onboardingTabId)
  const tabId = store.get(activeWindowProvider)?.tabIds[0]
  await new Promise((resolve) => setTimeout(resolve, overviewMs))
  const isSame = store.get(activeWindowProvider)?.id === window.id
  if (isSame && isInOverview() && store.get(isSceneAtRestProvider) && findTab(tabId ?? ''))
    await openTab(tabId ?? '')
}

function isInOverview(): boolean {
  return store.get(workspaceDestinationProvider) === 'overview'
}
