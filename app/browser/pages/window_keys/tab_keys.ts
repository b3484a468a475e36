/** What the keys for tabs and for the page in front do. */
import type { PageReports } from '../../../../protocol/page_reports.ts'
import { store } from '../../../platform/store.ts'
import { desktopLayoutProvider } from '../../../webview/user_agent/user_agent.ts'
import { isSideBarOpenProvider } from '../../chrome/side_bar/side_bar_open.ts'
import { addressEditor } from '../../omnibox/omnibox.ts'
import { closeWindowFromScreen } from '../../overview/overview_commands.ts'
import { presentationProvider } from '../../reader/presentation/presentation.ts'
import { keepKeysFor } from '../../scene/staged_tab.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import {
  activateTab,
  activeTabIdProvider,
  activeWindowProvider,
  openNewTabInWindow,
  openWindow,
  startPageArrivalProvider,
  type WorkspaceWindow,
  workspaceGraphProvider,
} from '../../workspace/workspace.ts'
import { changePageZoom } from '../lifecycle/page_settings.ts'
import { closeFrontTab } from './close_front_tab.ts'
import { tabInFront } from './tab_in_front.ts'
import { onWindowCommand } from './window_keys.ts'

onWindowCommand('reload', () => tabInFront()?.navigation.reload())
onWindowCommand('reloadFromOrigin', () => tabInFront()?.navigation.reload({ fromOrigin: true }))
onWindowCommand('closeTab', closeFrontTab)
onWindowCommand('closeWindow', () => {
  const window = store.get(activeWindowProvider)
  return window && closeWindowFromScreen(window.id)
})
onWindowCommand('newTab', () => openStartPage(store.get(activeWindowProvider)))
onWindowCommand('newWindow', () => {
  const opening = openWindow({ focus: true })
  // It takes the place of the other one, whose tabs would seem lost.
  if (store.get(desktopLayoutProvider)) store.set(isSideBarOpenProvider, true)
  typeInto(
    opening.then(({ outcome }) => (outcome === 'success' ? store.get(activeTabIdProvider) : undefined)),
  )
  return opening
})
onWindowCommand('newPrivateTab', () =>
  openStartPage(store.get(workspaceGraphProvider).windows.find(({ type }) => type === 'private')),
)

function openStartPage(window: WorkspaceWindow | undefined): unknown {
  const opening = window && openNewTabInWindow(window.id)
  typeInto(store.get(startPageArrivalProvider))
  return opening
}

/**
 * Whoever opens a tab by a key types on. In a wide window every new tab has the keyboard in its address field; on a phone
 * one that a finger has opened is only looked at.
 */
function typeInto(arrival: Promise<string | undefined> | undefined): void {
  if (arrival && !store.get(desktopLayoutProvider)) void addressEditor.typeAhead(arrival)
}

function goToTab(choose: (tabIds: readonly string[], current: number) => number): void {
  const { tabIds = [], activeTabId = '' } = store.get(activeWindowProvider) ?? {}
  const tabId = tabIds.at(choose(tabIds, tabIds.indexOf(activeTabId)))
  const opening = tabId !== undefined && activateTab(tabId)
  if (opening && tabId !== activeTabId) keepKeysFor(tabId, opening)
  else tabInFront()?.page?.giveKeyboardBack()
}

onWindowCommand('nextTab', () => goToTab(({ length }, current) => (current + 1) % length))
onWindowCommand('previousTab', () => goToTab((_, current) => current - 1))
onWindowCommand('lastTab', () => goToTab(() => -1))
for (const place of [1, 2, 3, 4, 5, 6, 7, 8] as const) {
  onWindowCommand(`tab${place}`, () => goToTab(() => place - 1))
}

for (const [command, change] of [
  ['zoomIn', 'larger'],
  ['zoomOut', 'smaller'],
  ['resetZoom', 'reset'],
] as const) {
  onWindowCommand(command, () => store.get(presentationProvider).zoom?.change(change))
}
addTabPageService(() => ({
  onWebViewCreated(view) {
    view.onPageMessage('zoomWheel', (report) => {
      const { isLarger } = report as PageReports['zoomWheel']
      changePageZoom(view, isLarger ? 'larger' : 'smaller').catch(view.ignoreIfClosed)
    })
  },
}))
// Pages that have the keyboard hear it themselves.
addEventListener('keydown', ({ key, repeat }) => {
  if (key === 'Control' && !repeat) void tabInFront()?.page?.takeZoomWheel()
})

onWindowCommand('print', () => store.get(presentationProvider).print?.())
onWindowCommand('openDeveloperTools', () => tabInFront()?.page?.openDeveloperTools())
