import type { KeyReport, PointerReport } from '../../../../protocol/page_reports.ts'
import { type WindowCommand, windowCommandOf } from '../../../../protocol/window_keys.ts'
import { dispatchBack } from '../../../design/overlays/back_dispatcher.ts'
import { store } from '../../../platform/store.ts'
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

type Step = 'back' | 'forward'

/** On a Mac the arrows move through text. */
const stepKeys: Readonly<Record<string, Step>> = isMac
  ? { 'Meta+[': 'back', 'Meta+]': 'forward' }
  : { 'Alt+ArrowLeft': 'back', 'Alt+ArrowRight': 'forward' }
/** By the `buttons` of a pointer. */
const stepButtons: Readonly<Record<number, Step>> = { 8: 'back', 16: 'forward' }

type KeyPress = Pick<KeyReport, 'key' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>

function stepOf({ key, altKey, ctrlKey, metaKey, shiftKey }: KeyPress): Step | undefined {
  if (ctrlKey || shiftKey) return undefined
  return stepKeys[`${altKey ? 'Alt+' : ''}${metaKey ? 'Meta+' : ''}${key}`]
}

// Components hear their keys first: what they take never arrives here.
addEventListener('keydown', (event) => {
  if (event.defaultPrevented) return
  const [command, step] = [windowCommandOf(event, isMac), stepOf(event)]
  if (!command && !step) return
  event.preventDefault()
  if (event.repeat) return
  if (command) void run(command)
  if (step) go(step)
})
addEventListener('mouseup', ({ button }) => {
  if (button === 4) go('forward')
})

// Of what happens in a page, the window itself sees nothing.
addTabPageService(() => ({
  onWebViewCreated(view) {
    let pressed: Step | undefined
    view.onPageMessage('pointer', (report) => {
      const { phase, buttons } = report as PointerReport
      if (phase === 'up' && pressed) go(pressed)
      pressed = phase === 'down' ? stepButtons[buttons] : undefined
    })
    view.onPageMessage('windowKey', (command) => void run(command as WindowCommand))
    view.onPageMessage('key', (report) => {
      const press = report as KeyReport
      if (press.handled || press.repeat) return
      const step = stepOf(press)
      if (step) go(step)
      else if (press.key === 'BrowserBack') dispatchBack()
    })
  },
}))

function go(step: Step): void {
  if (step === 'back') dispatchBack('step')
  else findTab(store.get(activeTabIdProvider) ?? '')?.navigation.go(1)
}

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
