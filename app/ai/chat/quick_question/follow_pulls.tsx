import {
  fingersOf,
  type PullReport,
  TwoFingerPull,
  touchPhases,
} from '../../../../protocol/two_finger_pull.ts'
import { addTabPageService } from '../../../browser/tabs/page_services.ts'
import { dismissGlassModal, showGlassModal } from '../../../design/overlays/overlay_stack.ts'
import { store } from '../../../platform/store.ts'
import { QuickQaGesturePanel } from './QuickQaGesturePanel.tsx'
import { quickQaSwipe, quickQaSwipeProvider } from './quick_qa_swipe.ts'

const layerId = 'quick-qa-gesture-panel'

/** The layer takes the keyboard from the page while it is there, and gives it back. */
store.sub(quickQaSwipeProvider, () => {
  if (store.get(quickQaSwipeProvider) === 'idle') dismissGlassModal(layerId)
  else
    void showGlassModal(() => <QuickQaGesturePanel />, {
      id: layerId,
      presentation: 'fullScreen',
      barrierColour: 'transparent',
    })
})

// What happens in a live page, the window itself sees nothing of.
addTabPageService(() => {
  let isPulling = false
  const follow = (report: PullReport) => {
    isPulling = report.phase === 'start' || report.phase === 'move'
    quickQaSwipe.follow(report)
  }
  /** A document that is gone never says that the fingers have left it. */
  const giveUp = () => {
    if (isPulling) follow({ phase: 'cancel', distance: 0, pixelsPerSecond: 0 })
  }
  return {
    onWebViewCreated: (view) => view.onPageMessage('pull', (report) => follow(report as PullReport)),
    onPageCommitVisible: giveUp,
    onRenderProcessGone: giveUp,
    onCloseWindow: giveUp,
  }
})

const pull = new TwoFingerPull()

let ending = new AbortController()

/** On a page of our own. */
function followTouch(event: TouchEvent): void {
  const type = event.type as keyof typeof touchPhases
  if (type === 'touchstart') followFinger(event)
  const fingers = fingersOf(event)
  const told = pull.follow(touchPhases[type], fingers, event.timeStamp)
  if (told) quickQaSwipe.follow(told)
  if (fingers.length === 0) ending.abort()
}
addEventListener('touchstart', followTouch, { passive: true })

function followFinger({ target }: TouchEvent): void {
  if (ending.signal.aborted) ending = new AbortController()
  const { signal } = ending
  // Only while a finger is down: whoever may hold the scrolling is asked before each of its steps.
  addEventListener('touchmove', hold, { passive: false, signal })
  // Of a finger whose place has gone from the document, nobody else hears.
  for (const type of Object.keys(touchPhases).slice(1))
    target?.addEventListener(type, followTouch as EventListener, { passive: true, signal })
}

function hold(event: TouchEvent): void {
  if (event.cancelable && pull.holds(fingersOf(event))) event.preventDefault()
}
