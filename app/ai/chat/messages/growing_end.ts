import { heightOf, type WordsAtTop, wordsAt } from './words_at_top.ts'

/** So near to the end, whoever scrolls down means the end. */
const reachPx = 80
/** A turn of the wheel may take so long, and leads to the end that was there when it began. */
const turnMs = 1000
/** Less than a line hides nothing. */
const hiddenFromPx = 40

/** What a press changes at its own place, or leads away from. */
const pressed = 'a, button, [role="button"], [aria-expanded]'

interface DrawnHeight {
  readonly height: number
  readonly atMs: number
}

/** The end of a chat that may grow. From when a person has reached it until they turn away, the view goes along. */
export class GrowingEnd {
  readonly #box: HTMLElement
  readonly #tellHidden: (isHidden: boolean) => void
  #isFollowed = false
  /** Nothing moves away under a finger. */
  #isHeld = false
  /** Where the box was put or found last: only a person moves it from there. */
  #top = 0
  /** How high the chat was when it was drawn lately, the earliest first: nobody can scroll further. */
  #heights: readonly DrawnHeight[] = []
  /** And how wide: in another width its lines break elsewhere. */
  #width = 0
  #read: WordsAtTop | undefined

  constructor(box: HTMLElement, tellHidden: (isHidden: boolean) => void) {
    this.#box = box
    this.#tellHidden = tellHidden
  }

  /** Answers how to stop. */
  watch(): () => void {
    const ending = new AbortController()
    const options = { signal: ending.signal, passive: true }
    this.#box.addEventListener('scroll', () => this.#hearScroll(), options)
    this.#box.addEventListener('pointerdown', ({ target }) => this.#press(target), options)
    // The engine takes a finger that scrolls for itself. At the end no scroll may follow.
    addEventListener('pointercancel', () => this.#release(), options)
    addEventListener('pointerup', ({ target }) => this.#release(target), options)
    this.#box.addEventListener('contextmenu', () => this.leave(), options)
    this.#box.addEventListener('keydown', (event) => this.#hearKey(event), options)
    const growing = new ResizeObserver(() => this.#resize())
    growing.observe(this.#box)
    if (this.#box.firstElementChild) growing.observe(this.#box.firstElementChild)
    return () => {
      ending.abort()
      growing.disconnect()
    }
  }

  get isFollowed(): boolean {
    return this.#isFollowed
  }

  follow(): void {
    this.#isFollowed = true
    this.#isHeld = false
    this.settle()
  }

  /** The view stays where it has just been put. */
  leave(): void {
    this.#isFollowed = false
    this.settle()
  }

  /** Whoever moves the view, or adds something above, says so: else it looks like the person's doing. */
  settle(): void {
    if (this.#isFollowed && !this.#isHeld) this.#box.scrollTop = this.#box.scrollHeight
    this.#top = this.#box.scrollTop
    this.#noteHeight(this.#box.scrollHeight)
    this.#noteRead()
    this.#tellHidden(this.#hidden > hiddenFromPx)
  }

  #resize(): void {
    const { clientWidth } = this.#box
    const read = this.#width === clientWidth ? undefined : this.#read
    const top = read && this.#column && heightOf(this.#column, read)
    if (top !== undefined) this.#box.scrollTop = top - this.#paddings.top
    this.#width = clientWidth
    this.settle()
    // What was read before the first step of a change is still meant at its last.
    if (read) this.#read = read
  }

  #hearScroll(): void {
    const { scrollTop, clientHeight } = this.#box
    const moved = scrollTop - this.#top
    const reachable = Math.min(...this.#latestHeights().map(({ height }) => height))
    this.#top = scrollTop
    if (moved !== 0) this.#noteRead()
    if (moved < 0) this.#isFollowed = false
    else if (moved > 0 && reachable - scrollTop - clientHeight < reachPx) this.#isFollowed = true
    this.#tellHidden(this.#hidden > hiddenFromPx)
  }

  #press(target: EventTarget | null): void {
    // A press on the scroll bar is not always told to end.
    this.#isHeld = target !== this.#box
  }

  /** Who opens a card or marks words at the end wants to see them, not what comes after. */
  #release(target?: EventTarget | null): void {
    if (!this.#isHeld) return
    this.#isHeld = false
    const isPressed = target instanceof Element && target.closest(pressed) !== null
    const hasMenu = this.#box.closest('[inert]') !== null
    if (isPressed || hasMenu || getSelection()?.isCollapsed === false) this.leave()
    else this.settle()
  }

  #hearKey({ key }: KeyboardEvent): void {
    if (key === 'Enter' || key === ' ' || key === 'Tab') this.leave()
  }

  /** How much of what was said lies below. The room that holds a question at the top says nothing. */
  get #hidden(): number {
    const { scrollTop, clientHeight } = this.#box
    const last = this.#column?.lastElementChild
    if (!(last instanceof HTMLElement)) return 0
    return last.offsetTop + last.offsetHeight + this.#paddings.bottom - scrollTop - clientHeight
  }

  #noteHeight(height: number): void {
    const latest = this.#latestHeights()
    this.#heights =
      height === latest.at(-1)?.height ? latest : [...latest, { height, atMs: performance.now() }]
  }

  /** The one that was there a turn ago, and all since. */
  #latestHeights(): readonly DrawnHeight[] {
    const begin = performance.now() - turnMs
    return this.#heights.slice(
      Math.max(
        0,
        this.#heights.findLastIndex(({ atMs }) => atMs <= begin),
      ),
    )
  }

  #noteRead(): void {
    if (this.#column) this.#read = wordsAt(this.#column, this.#box.scrollTop + this.#paddings.top)
  }

  get #column(): HTMLElement | undefined {
    const { firstElementChild: column } = this.#box
    return column instanceof HTMLElement ? column : undefined
  }

  /** Header and composer lie over them. */
  get #paddings(): { readonly top: number; readonly bottom: number } {
    if (!this.#column) return { top: 0, bottom: 0 }
    const { paddingTop, paddingBottom } = getComputedStyle(this.#column)
    return { top: Number.parseFloat(paddingTop), bottom: Number.parseFloat(paddingBottom) }
  }
}
