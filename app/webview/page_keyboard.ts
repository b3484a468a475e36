import { windowKeys } from '../../protocol/host_channels.ts'
import type { PageFrame } from '../../protocol/page_world.ts'
import { callHost } from '../platform/host_channels.ts'
import type { PageElement } from './page_layer.ts'

/** The engine takes some milliseconds to bring the keyboard to a page, and more on a busy machine. */
const arrivesWithinMs = 1000
const typedKeys = /^(.|Enter|Tab|Backspace|Delete|Home|End|Page(Up|Down)|Arrow\w+)$/u

/**
 * A page that isn't there yet, or hangs, swallows every key, and with them those that would close its tab or load it
 * anew. Until it can hear them, the window keeps the keyboard for it.
 */
export class PageKeyboard {
  readonly #element: PageElement
  #isHearing = false
  #isWaitedFor = false
  #latestFrame: PageFrame | undefined
  #isOnItsWayUntilMs = 0
  readonly #keysSentOn = new Set<string>()

  /** `returnTo` gives a frame of the page what it has lost. */
  constructor(element: PageElement, returnTo: (frame: PageFrame) => void) {
    this.#element = element
    // The engine gives it to the main frame, whoever had it, unless a press brings it back. Layers that close over a page
    // call this as well.
    const { focus } = element
    element.focus = (options) => {
      const hadKeyboard = document.activeElement === element && !document.hasFocus()
      if (document.activeElement !== element) this.#isOnItsWayUntilMs = performance.now() + arrivesWithinMs
      focus.call(element, options)
      if (!hadKeyboard && this.#latestFrame?.isMainFrame === false) returnTo(this.#latestFrame)
    }
    // Nobody can press it or step into it then.
    element.inert = true
    for (const type of ['keydown', 'keyup'] as const)
      element.addEventListener(type, (event) => this.#sendOn(event))
  }

  /** What is typed before the page has the keyboard comes to its element, and would be lost. */
  #sendOn(event: KeyboardEvent): void {
    const { type, key, code, keyCode, shiftKey, ctrlKey, altKey, metaKey, isComposing, repeat } = event
    const isDown = type === 'keydown'
    // The key that has led here goes up here too, and the page has not heard it go down.
    if (!isDown && !this.#keysSentOn.delete(code)) return
    const isTyping = typedKeys.test(key) && !ctrlKey && !altKey && !metaKey && !isComposing && !repeat
    if (!isTyping || performance.now() > this.#isOnItsWayUntilMs) return
    event.preventDefault()
    event.stopPropagation()
    if (isDown) this.#keysSentOn.add(code)
    callHost(windowKeys.resend, { isDown, key, code, keyCode, shiftKey }).catch(() => {})
  }

  give(): void {
    if (!this.#isHearing) {
      this.#keep()
      return
    }
    // A press on the window has taken it, and to the document the page still has it: focusing would do nothing.
    if (document.activeElement === this.#element && document.hasFocus()) this.#element.blur()
    this.#element.focus()
  }

  noteLostBy(frame: PageFrame): void {
    this.#latestFrame = frame
  }

  follow(isHearing: boolean): void {
    if (isHearing === this.#isHearing) return
    this.#isHearing = isHearing
    const { activeElement, body } = document
    if (!isHearing && activeElement === this.#element) this.#keep()
    this.#element.inert = !isHearing
    // Who has taken it meanwhile goes on with it.
    if (isHearing && this.#isWaitedFor && activeElement === body) this.#element.focus()
    if (isHearing) this.#isWaitedFor = false
  }

  #keep(): void {
    this.#isWaitedFor = true
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  }
}
