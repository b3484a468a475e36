import { glassModalStack } from './overlay_stack.ts'

/**
 * Escape means only what lies on top: a screen below may let it pass and still go back for the others. Only the key that
 * is there for going back may leave the browser; a step through the history, by the mouse's button or a shortcut, is
 * made too easily.
 */
export type BackCause = 'escape' | 'step' | 'back'
type BackHandler = (cause: BackCause) => boolean

const handlersBelow: BackHandler[] = []

/** For the screen below all overlays. The latest handler is asked first, until one says that it took it. */
export function onBackBelowOverlays(handler: BackHandler): () => void {
  handlersBelow.push(handler)
  return () => void handlersBelow.splice(handlersBelow.lastIndexOf(handler), 1)
}

/** The one way back, whatever key, button or gesture asked for it. */
export function dispatchBack(cause: BackCause = 'back'): boolean {
  return glassModalStack.handleBack() || [...handlersBelow].reverse().some((handler) => handler(cause))
}

const backKeys: Readonly<Record<string, BackCause>> = {
  Escape: 'escape',
  BrowserBack: 'back',
  GoBack: 'back',
}
const mouseBackButton = 3

/** Components hear their keys first: what they take never arrives here. */
export function followBackKeys(): () => void {
  const pressKey = (event: KeyboardEvent) => {
    const cause = backKeys[event.key]
    // In a text that is being composed, Escape belongs to the input method.
    if (!cause || event.defaultPrevented || event.isComposing) return
    if (event.repeat || dispatchBack(cause)) event.preventDefault()
  }
  const releaseButton = (event: MouseEvent) => {
    if (event.button !== mouseBackButton) return
    event.preventDefault()
    dispatchBack('step')
  }
  addEventListener('keydown', pressKey)
  addEventListener('mouseup', releaseButton)
  return () => {
    removeEventListener('keydown', pressKey)
    removeEventListener('mouseup', releaseButton)
  }
}
