import { glassModalStack, glassModalStackProvider } from '../../design/overlays/overlay_stack.ts'
import { store } from '../../platform/store.ts'
import { pageLayer } from '../../webview/page_layer.ts'
import { isFieldPressed } from '../../webview/pressed_fields.ts'
import { workspaceDestinationProvider } from './scene_state.ts'
import { stage } from './stage.ts'

/**
 * A press on a bar, be it the browser's or one that a document has, takes the keyboard from the page, whatever is done
 * against it, and so does a menu that closes above one. Only a field keeps it, and whoever goes through the bars with the
 * Tab key.
 */
export function returnKeyboardFromBars(scene: HTMLElement): () => void {
  let isPressed = false
  let isHeld = false
  let isBarPressed = false
  const press = ({ target }: PointerEvent) => {
    isPressed = true
    isBarPressed = isOnBar(target)
    isHeld = true
    onceReleased(target as Element, () => {
      isHeld = false
      // It still has to become a click.
      setTimeout(goOnInPage, 0)
    })
  }
  const pressKey = ({ key }: KeyboardEvent) => {
    if (key === 'Tab') isPressed = false
  }
  const goOnInPage = () => {
    const { activeElement } = document
    const isInPage = activeElement instanceof HTMLElement && activeElement.localName === 'controlledframe'
    // The engine wavers after a press. In the end nothing may have the keyboard, also where the page's element seems to.
    const isFree = isInPage || (isBarPressed && activeElement === document.body)
    if (isFree ? isFieldPressed() : !isOnBar(activeElement)) return
    if (store.get(workspaceDestinationProvider) !== 'fullscreen') return
    if (isInPage) activeElement.blur()
    stage.giveKeyboard()
  }
  // During a press the engine would take the pointer along with the keyboard, and the page would hear of its end.
  const giveBack = ({ target }: FocusEvent) => {
    if (isPressed && !isHeld && isOnBar(target)) setTimeout(goOnInPage, 0)
  }
  const goOnInFront = () => document.activeElement === document.body && stage.giveKeyboard()
  // A chat that leads to another tab gives the keyboard back to the page that was below it.
  const leaveHiddenPage = ({ target }: FocusEvent) => {
    if (!pageLayer.isHiddenPage(target)) return
    target.blur()
    setTimeout(goOnInFront, 0)
  }
  addEventListener('focusin', leaveHiddenPage)
  scene.addEventListener('pointerdown', press, true)
  addEventListener('keydown', pressKey, true)
  scene.addEventListener('focusin', giveBack)
  // What had the keyboard before a question may have gone meanwhile.
  const unfollow = store.sub(glassModalStackProvider, () => {
    if (glassModalStack.top) return
    setTimeout(goOnInFront, 0)
  })
  return () => {
    scene.removeEventListener('pointerdown', press, true)
    removeEventListener('keydown', pressKey, true)
    removeEventListener('focusin', leaveHiddenPage)
    scene.removeEventListener('focusin', giveBack)
    unfollow()
  }
}

function isOnBar(target: EventTarget | null): boolean {
  if (!(target instanceof Element) || target.matches('input, textarea')) return false
  return target.closest('[data-bars], [data-page-bars]') !== null
}

/** Whoever draws the pointer away from a button to a page lets go of it there. */
function onceReleased(pressed: Element, goOn: () => void): void {
  const ending = new AbortController()
  const end = () => {
    ending.abort()
    goOn()
  }
  const { signal } = ending
  pressed.closest('button')?.addEventListener('pointerleave', end, { signal })
  for (const name of ['pointerup', 'pointercancel']) addEventListener(name, end, { capture: true, signal })
}
