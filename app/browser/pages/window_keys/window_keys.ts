import type { KeyReport, PointerReport } from '../../../../protocol/page_reports.ts'
import { type WindowCommand, windowCommandOf } from '../../../../protocol/window_keys.ts'
import { dispatchBack } from '../../../design/overlays/back_dispatcher.ts'
import { store } from '../../../shell/store.ts'
import { findTab } from '../../tabs/open_tabs.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import {
  activeTabIdProvider,
  activeWindowProvider,
  closeTab,
  openNewTabInWindow,
  openWindow,
  workspaceGraphProvider,
} from '../../workspace/workspace.ts'

const isMac = navigator.platform.startsWith('Mac')

// Components hear their keys first: what they take never arrives here.
addEventListener('keydown', (event) => {
  const command = event.defaultPrevented ? undefined : windowCommandOf(event, isMac)
  if (!command) return
  event.preventDefault()
  if (!event.repeat) void run(command)
})

/** In the `buttons` of a pointer. */
const mouseBackButton = 8

// Of what happens in a page, the window itself sees nothing.
addTabPageService(() => ({
  onWebViewCreated(view) {
    let isBackPressed = false
    view.onPageMessage('pointer', (report) => {
      const { phase, buttons } = report as PointerReport
      if (phase === 'up' && isBackPressed) dispatchBack('mouseButton')
      isBackPressed = phase === 'down' && buttons === mouseBackButton
    })
    view.onPageMessage('windowKey', (command) => void run(command as WindowCommand))
    view.onPageMessage('key', (report) => {
      const { key, handled, repeat } = report as KeyReport
      if (key === 'BrowserBack' && !handled && !repeat) dispatchBack()
    })
  },
}))

async function run(command: WindowCommand): Promise<void> {
  const tab = findTab(store.get(activeTabIdProvider) ?? '')
  const window = store.get(activeWindowProvider)
  switch (command) {
    case 'reload':
    case 'reloadFromOrigin':
      return tab?.navigation.reload({ fromOrigin: command === 'reloadFromOrigin' })
    case 'closeTab':
      return void (tab && (await closeTab(tab.id)))
    case 'newTab':
      return window && openNewTabInWindow(window.id)
    case 'newWindow':
      return void (await openWindow({ focus: true }))
    case 'newPrivateTab': {
      const { windows } = store.get(workspaceGraphProvider)
      const privateWindow = windows.find(({ type }) => type === 'private')
      return privateWindow && openNewTabInWindow(privateWindow.id)
    }
  }
}
