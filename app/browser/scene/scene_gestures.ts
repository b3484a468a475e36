import { PointerVelocity } from '../../design/motion/motion.ts'
import { gestureBlockers } from '../../design/overlays/gesture_blockers.ts'
import { softKeyboardHeightProvider } from '../../design/overlays/soft_keyboard.ts'
import { keepTouchWhile } from '../../design/press/keep_touch.ts'
import { swallowClick } from '../../design/press/swallow_click.ts'
import { store } from '../../platform/store.ts'
import { makePagesDeaf } from '../../webview/page_layer.ts'
import { forgetPressedField } from '../../webview/pressed_fields.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { addressEditor } from '../omnibox/omnibox.ts'
import { isSceneAtRestProvider, workspaceDestinationProvider } from './scene_state.ts'
import { stage } from './stage.ts'

/** From here on the tab follows. */
const slop = 4
/** A finger rolls a little in a tap: one that has gone no further and moved the tab nowhere has pressed the address. */
const tapSlop = 15
/** A card in flight is caught by a finger that plainly goes up or down. */
const catchSlop = 8

/**
 * Fingers, pens and mice on the scene: the address moves tabs, and a card in flight can be caught. Elements marked with
 * `data-moves-tabs` are the handle.
 */
export function followSceneGestures(scene: HTMLElement): () => void {
  let endPress = () => {}

  const press = (down: PointerEvent) => {
    if (down.button !== 0 || !down.isPrimary) return
    endPress()
    const isOnBars = down.target instanceof Element && !!down.target.closest('[data-bars]')
    const flying = stage.flyingAt({ x: down.clientX, y: down.clientY })
    const isHandle = down.target instanceof Element && !!down.target.closest('[data-moves-tabs]')
    // A mouse that crosses a live page would be the page's, its release included.
    const hear = isOnBars || flying !== undefined ? makePagesDeaf() : () => {}
    const isFree = flying !== undefined || (isHandle && !isBlocked(down))
    const followed = isFree ? followPress(down, flying) : () => {}
    const end = (event?: Event) => {
      if (event instanceof PointerEvent && event.pointerId !== down.pointerId) return
      hear()
      followed()
      removeEventListener('pointerup', end)
      removeEventListener('pointercancel', end)
      endPress = () => {}
    }
    addEventListener('pointerup', end)
    addEventListener('pointercancel', end)
    endPress = end
  }

  /** A finger on a card in flight catches it, and scrolls nothing below. Without a flight the engine need not ask. */
  const catchTouch = (event: TouchEvent) => {
    const [touch] = event.touches
    if (touch && stage.flyingAt({ x: touch.clientX, y: touch.clientY })) event.preventDefault()
  }
  const followFlights = () => {
    if (store.get(isSceneAtRestProvider)) scene.removeEventListener('touchstart', catchTouch)
    else scene.addEventListener('touchstart', catchTouch, { passive: false })
  }
  const endFollowing = store.sub(isSceneAtRestProvider, followFlights)
  scene.addEventListener('pointerdown', press, true)
  scene.addEventListener('mousedown', waitForClick)
  return () => {
    endPress()
    endFollowing()
    scene.removeEventListener('mousedown', waitForClick)
    scene.removeEventListener('pointerdown', press, true)
  }
}

/** A field in the handle is entered when the press has ended as a click: until then it may become a drag. */
function waitForClick(event: MouseEvent): void {
  const { target } = event
  if (!(target instanceof HTMLInputElement) || !target.closest('[data-moves-tabs]')) return
  if (target === document.activeElement) return
  event.preventDefault()
  target.addEventListener('click', () => target.focus(), { once: true })
}

/** The address moves nothing while something else has the person's attention, nor on a desktop. */
function isBlocked({ target }: PointerEvent): boolean {
  return (
    target === document.activeElement ||
    addressEditor.isEditing ||
    store.get(workspaceDestinationProvider) === 'overview' ||
    store.get(desktopLayoutProvider) ||
    store.get(softKeyboardHeightProvider) > 0 ||
    store.get(gestureBlockers.blockedLayerProvider) !== undefined
  )
}

function followPress(down: PointerEvent, flying: ReturnType<typeof stage.flyingAt>): () => void {
  const velocity = new PointerVelocity()
  // On a busy machine all moves of a flick come as one.
  velocity.add(down.clientX, down.clientY, down.timeStamp)
  let last = { x: down.clientX, y: down.clientY }
  let isDragging = false
  let farthest = 0
  const move = (event: PointerEvent) => {
    if (event.pointerId !== down.pointerId) return
    const now = { x: event.clientX, y: event.clientY }
    velocity.add(now.x, now.y, event.timeStamp)
    const gone = { x: now.x - down.clientX, y: now.y - down.clientY }
    farthest = Math.max(farthest, Math.hypot(gone.x, gone.y))
    if (!isDragging) {
      const isCaught = Math.abs(gone.y) >= catchSlop && Math.abs(gone.y) > Math.abs(gone.x)
      if (flying === undefined ? Math.hypot(gone.x, gone.y) < slop : !isCaught) return
      isDragging = true
      stage.startDrag(flying?.tabId)
      // The press has taken the keyboard from the page.
      forgetPressedField()
      stage.giveKeyboard()
      last = { x: down.clientX, y: down.clientY }
    }
    stage.moveDrag({ x: now.x - last.x, y: now.y - last.y })
    last = now
  }
  const release = (event: PointerEvent) => {
    if (event.pointerId !== down.pointerId) return
    if (isDragging) {
      const isBack = stage.endDrag(event.type === 'pointerup' ? velocity.at(event.timeStamp) : undefined)
      isDragging = false
      if (!isBack || farthest > tapSlop) swallowClick()
    } else if (flying?.isLeaving && event.type === 'pointerup') {
      // A tap turns it round, also when it has landed before the finger let go.
      void stage.openTab(flying.tabId)
      swallowClick()
    }
  }
  const letTouchGo = keepTouchWhile(() => isDragging)
  addEventListener('pointermove', move)
  addEventListener('pointerup', release)
  addEventListener('pointercancel', release)
  return () => {
    // The press has ended unheard.
    if (isDragging) stage.endDrag()
    letTouchGo()
    removeEventListener('pointermove', move)
    removeEventListener('pointerup', release)
    removeEventListener('pointercancel', release)
  }
}
