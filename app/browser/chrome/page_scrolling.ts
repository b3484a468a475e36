import type { PointerReport, WheelReport } from '../../../protocol/page_reports.ts'
import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { addTabPageService } from '../tabs/page_services.ts'
import { activeTabIdProvider } from '../workspace/workspace.ts'
import { bottomBar } from './bottom_bar_controller.ts'

function isInFront(tab: BrowserTabRuntime): boolean {
  return store.get(activeTabIdProvider) === tab.id && !store.get(desktopLayoutProvider)
}

/** The phone's bar follows the page in front as that is scrolled, and is there again for every new page. */
addTabPageService((tab) => ({
  onWebViewCreated(view) {
    view.onPageMessage('pointer', (report) => {
      const { phase, pointer, scrolls, id, screenX, screenY } = report as PointerReport
      // A mouse that is pressed selects text.
      if (pointer === 'mouse') return
      const nowMs = performance.now()
      if (phase === 'down' && isInFront(tab)) bottomBar.press(id, screenX, screenY, nowMs)
      else if (phase === 'move' && scrolls) bottomBar.move(id, screenX, screenY, nowMs)
      else if (phase === 'up' || phase === 'cancel') bottomBar.lift(id, nowMs)
    })
    view.onPageMessage('wheel', (report) => {
      const { deltaX, deltaY, ctrlKey } = report as WheelReport
      if (!ctrlKey && isInFront(tab)) bottomBar.turnWheel(deltaX, deltaY, performance.now())
    })
  },
  onPageCommitVisible() {
    if (isInFront(tab)) bottomBar.settle('expanded')
  },
}))

let lastInFront: string | undefined
store.sub(activeTabIdProvider, () => {
  const inFront = store.get(activeTabIdProvider)
  if (inFront !== lastInFront) bottomBar.settle('expanded')
  lastInFront = inFront
})
