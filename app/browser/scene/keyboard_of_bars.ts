import { glassModalStackProvider } from '../../design/overlays/overlay_stack.ts'
import { store } from '../../platform/store.ts'
import { pageLayer } from '../../webview/page_layer.ts'
import { workspaceDestinationProvider } from './scene_state.ts'
import { stage } from './stage.ts'

/**
 * A press on a bar, be it the browser's or one that a document has, takes the keyboard from the page, whatever is done
 * against it, and so does a menu that closes above one. Only a field keeps it, and whoever goes through the bars with the
 * Tab key.
 */
export function returnKeyboardFromBars(scene: HTMLElement): () => void {
  let isPressed = false
  const press = () => {
    isPressed = true
    addEventListener('pointerup', () => setTimeout(bringToPage, 0), { capture: true, once: true })
  }
  const pressKey = ({ key }: KeyboardEvent) => {
    if (key === 'Tab') isPressed = false
  }
  const giveBack = ({ target }: FocusEvent) => {
    const isInBars =
      target instanceof Element &&
      target.closest('[data-bars], [data-page-bars]') &&
      !target.matches('input, textarea')
    if (!isPressed || !isInBars || store.get(workspaceDestinationProvider) !== 'fullscreen') return
    // The press still has to become a click.
    setTimeout(() => document.activeElement === target && stage.giveKeyboard(), 0)
  }
  // After a press the engine may bring it back by itself, and then only as far as the page's element.
  const bringToPage = () => {
    const isAtElement = document.activeElement?.localName === 'controlledframe'
    if (isAtElement && document.hasFocus()) stage.giveKeyboard()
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
    if (store.get(glassModalStackProvider).some(({ closing }) => !closing)) return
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
