import { atom } from 'jotai'
import type { PointerReport } from '../../../protocol/page_reports.ts'
import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { barsGiveWayProvider } from '../chrome/page_area.ts'
import { addTabPageService } from '../tabs/page_services.ts'

const isCalled = atom(false)
/** A finger has pressed the edge where they wait, or swiped from there, and nobody has pressed elsewhere since. */
export const areBarsCalledByFingerProvider = atom((get) => get(isCalled))

/** A finger that comes from beyond the screen is felt only some way in. */
const edgeHeight = 16

function press(isByFinger: boolean, top: number): void {
  const fromEdge = store.get(desktopLayoutProvider) ? top : innerHeight - top
  store.set(isCalled, store.get(barsGiveWayProvider) && isByFinger && fromEdge < edgeHeight)
}

store.sub(barsGiveWayProvider, () => store.set(isCalled, false))

addTabPageService(() => ({
  onWebViewCreated(view) {
    view.onPageMessage('pointer', (report) => {
      const { phase, pointer, screenY: y } = report as PointerReport
      // The window begins where the screen does, and the page with it.
      if (phase === 'down') press(pointer === 'touch', (y - screenY) * view.drawnScale)
    })
  },
}))

globalThis.addEventListener?.(
  'pointerdown',
  ({ pointerType, clientY, target }) => {
    const isOnBars = target instanceof Element && target.closest('[data-bars]:not([data-away="true"])')
    if (!isOnBars) press(pointerType === 'touch', clientY)
  },
  { capture: true, passive: true },
)
