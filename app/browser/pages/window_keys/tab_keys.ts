/** What the keys for tabs and for the page in front do. */
import type { PageReports } from '../../../../protocol/page_reports.ts'
import { store } from '../../../platform/store.ts'
import { presentationProvider } from '../../reader/presentation/presentation.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import {
  activateTab,
  activeWindowProvider,
  openNewTabInWindow,
  openWindow,
  workspaceGraphProvider,
} from '../../workspace/workspace.ts'
import { changePageZoom } from '../lifecycle/page_settings.ts'
import { closeFrontTab } from './close_front_tab.ts'
import { tabInFront } from './tab_in_front.ts'
import { onWindowCommand } from './window_keys.ts'

onWindowCommand('reload', () => tabInFront()?.navigation.reload())
onWindowCommand('reloadFromOrigin', () => tabInFront()?.navigation.reload({ fromOrigin: true }))
onWindowCommand('closeTab', closeFrontTab)
onWindowCommand('newTab', () => {
  const window = store.get(activeWindowProvider)
  return window && openNewTabInWindow(window.id)
})
onWindowCommand('newWindow', () => openWindow({ focus: true }))
onWindowCommand('newPrivateTab', () => {
  const window = store.get(workspaceGraphProvider).windows.find(({ type }) => type === 'private')
  return window && openNewTabInWindow(window.id)
})

function goToTab(choose: (tabIds: readonly string[], current: number) => number): void {
  const { tabIds = [], activeTabId = '' } = store.get(activeWindowProvider) ?? {}
  const tabId = tabIds.at(choose(tabIds, tabIds.indexOf(activeTabId)))
  if (tabId !== undefined) void activateTab(tabId)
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
