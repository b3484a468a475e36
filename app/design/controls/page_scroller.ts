import { AnimatedValue, type Curve, easeOutCubic } from '../motion/motion.ts'

export interface PageTransition {
  readonly durationMs: number
  readonly curve: Curve
}

export const pageTransition: PageTransition = { durationMs: 360, curve: easeOutCubic }

/** Moves a row of pages, which a finger or a touchpad otherwise scrolls by the browser's own rules. */
export class PageScroller {
  readonly #element: HTMLElement
  readonly #page = new AnimatedValue(0)
  readonly #onCaught: () => void
  #isDragged = false

  constructor(element: HTMLElement, onCaught: () => void) {
    this.#element = element
    this.#onCaught = onCaught
    this.#page.subscribe((page) => {
      element.scrollLeft = page * element.clientWidth
    })
    element.addEventListener('touchstart', this.#catch, { passive: true })
  }

  get page(): number {
    const { scrollLeft, clientWidth } = this.#element
    return clientWidth === 0 ? this.#page.value : scrollLeft / clientWidth
  }

  /** After the window has changed its size, or once there is one. */
  stayAt(page: number): void {
    if (!this.#page.isAnimating && !this.#isDragged)
      this.#element.scrollLeft = page * this.#element.clientWidth
  }

  async showPage(page: number, transition: PageTransition): Promise<void> {
    this.#takeOver()
    if (await this.#page.animateTo(page, transition)) this.#giveBack()
  }

  /** For a finger that drags the pages from elsewhere, such as on the bar that belongs to them. */
  startExternalDrag(): void {
    this.#onCaught()
    this.#takeOver()
    this.#isDragged = true
  }

  updateExternalDrag(pages: number): void {
    if (this.#isDragged) this.#page.set(this.#within(this.#page.value + pages))
  }

  endExternalDrag(pagesPerSecond: number): void {
    if (!this.#isDragged) return
    this.#isDragged = false
    void this.#settle(pagesPerSecond)
  }

  cancelExternalDrag(): void {
    this.endExternalDrag(0)
  }

  dispose(): void {
    this.#element.removeEventListener('touchstart', this.#catch)
    this.#page.stop()
  }

  /** A finger on moving pages has them at once; they find their place when it lets go. */
  readonly #catch = () => {
    if (!this.#page.isAnimating) return
    this.#page.stop()
    this.#element.style.overflowX = ''
    this.#onCaught()
    const letGo = (event: TouchEvent) => {
      if (event.touches.length > 0) return
      removeEventListener('touchend', letGo)
      removeEventListener('touchcancel', letGo)
      this.#takeOver()
      void this.#settle(0)
    }
    addEventListener('touchend', letGo)
    addEventListener('touchcancel', letGo)
  }

  async #settle(pagesPerSecond: number): Promise<void> {
    const onward = Math.abs(pagesPerSecond) > 0.05 ? Math.sign(pagesPerSecond) * 0.5 : 0
    const end = this.#within(Math.round(this.#page.value + onward))
    const spring = { bounce: 0, durationMs: 420, restDistance: 0.001, velocity: pagesPerSecond }
    if (await this.#page.springTo(end, spring)) this.#giveBack()
  }

  /** The browser would pull the pages to a whole one on every step, and go on with its own movement. */
  #takeOver(): void {
    this.#element.style.scrollSnapType = 'none'
    this.#element.style.overflowX = 'hidden'
    this.#page.set(this.page)
  }

  #giveBack(): void {
    this.#element.style.scrollSnapType = ''
    this.#element.style.overflowX = ''
  }

  #within(page: number): number {
    return Math.min(Math.max(page, 0), this.#element.childElementCount - 1)
  }
}
