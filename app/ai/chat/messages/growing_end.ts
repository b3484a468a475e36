/** So near to the end, whoever scrolls down means the end. */
const reachPx = 80
/** Less than a line hides nothing. */
const hiddenFromPx = 40

/** The end of a chat that may grow. From when a person has reached it until they turn away, the view goes along. */
export class GrowingEnd {
  readonly #box: HTMLElement
  readonly #tellHidden: (isHidden: boolean) => void
  #isFollowed = false
  /** Where the box was put or found last: only a person moves it from there. */
  #top = 0
  /** How high the chat was when it was last drawn: nobody can scroll further. */
  #height = 0

  constructor(box: HTMLElement, tellHidden: (isHidden: boolean) => void) {
    this.#box = box
    this.#tellHidden = tellHidden
  }

  /** Answers how to stop. */
  watch(): () => void {
    const ending = new AbortController()
    const options = { signal: ending.signal, passive: true }
    this.#box.addEventListener('scroll', () => this.#hearScroll(), options)
    // Who opens a card or marks words at the end wants to see them, not what comes after.
    for (const event of ['pointerdown', 'keydown'])
      this.#box.addEventListener(event, () => this.leave(), options)
    const growing = new ResizeObserver(() => this.settle())
    growing.observe(this.#box)
    if (this.#box.firstElementChild) growing.observe(this.#box.firstElementChild)
    return () => {
      ending.abort()
      growing.disconnect()
    }
  }

  follow(): void {
    this.#isFollowed = true
    this.settle()
  }

  /** The view stays where it has just been put. */
  leave(): void {
    this.#isFollowed = false
    this.settle()
  }

  /** Whoever moves the view, or adds something above, says so: else it looks like the person's doing. */
  settle(): void {
    if (this.#isFollowed) this.#box.scrollTop = this.#box.scrollHeight
    this.#top = this.#box.scrollTop
    this.#height = this.#box.scrollHeight
    this.#tellHidden(this.#distance > hiddenFromPx)
  }

  #hearScroll(): void {
    const { scrollTop, clientHeight } = this.#box
    const moved = scrollTop - this.#top
    this.#top = scrollTop
    if (moved < 0) this.#isFollowed = false
    else if (moved > 0 && this.#height - scrollTop - clientHeight < reachPx) this.#isFollowed = true
    this.#tellHidden(this.#distance > hiddenFromPx)
  }

  get #distance(): number {
    const { scrollHeight, scrollTop, clientHeight } = this.#box
    return scrollHeight - scrollTop - clientHeight
  }
}
