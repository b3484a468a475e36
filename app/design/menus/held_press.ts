import type { MenuPointer } from './menu_pointer.ts'

export type HeldMenu = Pick<MenuPointer, 'movePointer' | 'releasePointer' | 'clearHighlight'>

export interface HoldOptions {
  readonly holdMs: number
  readonly open: (press: PointerEvent) => HeldMenu | undefined
}

const slop = 18

/** One press, from going down to lifting. Held long enough, it opens the menu and then moves over its rows. */
export class HeldPress {
  /** Also after the pointer has lifted. */
  menu: HeldMenu | undefined
  readonly #down: PointerEvent
  readonly #open: HoldOptions['open']
  readonly #timer: ReturnType<typeof setTimeout>
  readonly #listening = new AbortController()
  #hasMoved = false

  constructor(down: PointerEvent, { holdMs, open }: HoldOptions) {
    this.#down = down
    this.#open = open
    this.#timer = setTimeout(() => this.hold(), holdMs)
    const untilEnd = { capture: true, signal: this.#listening.signal }
    const ofThisPointer = (react: (event: PointerEvent) => void) => (event: PointerEvent) => {
      if (event.pointerId === down.pointerId) react(event)
    }
    addEventListener('pointermove', ofThisPointer(this.#move), untilEnd)
    addEventListener('pointerup', ofThisPointer(this.#lift), untilEnd)
    addEventListener('pointercancel', ofThisPointer(this.#cancel), untilEnd)
  }

  /** Whether the pointer is still down and belongs to the menu. */
  get isHolding(): boolean {
    return this.menu !== undefined && !this.#listening.signal.aborted
  }

  /** It has been held long enough. */
  hold(): void {
    clearTimeout(this.#timer)
    if (this.menu || this.#listening.signal.aborted) return
    cancelPress(this.#down)
    this.menu = this.#open(this.#down)
  }

  end(): void {
    clearTimeout(this.#timer)
    this.#listening.abort()
  }

  readonly #move = ({ clientX, clientY }: PointerEvent) => {
    this.#hasMoved ||= Math.hypot(clientX - this.#down.clientX, clientY - this.#down.clientY) > slop
    if (!this.#hasMoved) return
    if (this.menu) this.menu.movePointer(clientX, clientY)
    else this.end()
  }

  readonly #lift = (event: PointerEvent) => {
    this.end()
    if (!this.menu) return
    // The row under a mouse would take it for a click of its own.
    event.stopPropagation()
    if (this.#hasMoved) this.menu.releasePointer(event.clientX, event.clientY)
  }

  readonly #cancel = ({ isTrusted }: PointerEvent) => {
    // Our own one is for what was pressed, not for us.
    if (!isTrusted) return
    this.end()
    this.menu?.clearHighlight()
  }
}

/** Whatever is pressed under the event is let go without being tapped. */
export function cancelPress({ target, pointerId, pointerType }: PointerEvent): void {
  target?.dispatchEvent(new PointerEvent('pointercancel', { bubbles: true, pointerId, pointerType }))
}
