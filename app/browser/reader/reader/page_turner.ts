import { AnimatedValue, easeInOutCubic } from '../../../design/motion/motion.ts'

interface Book {
  readonly pageWidth: number
  readonly pagesPerSpread: 1 | 2
  readonly isRightToLeft: boolean
}

interface Turn {
  readonly lower: number
  readonly upper: number
  /** Where it leads when nobody calls it off. */
  readonly target: number
}

const turnMs = 450
const shortestMs = 160
const curlWidth = 90

/**
 * Turns the leaves of an open book as paper: one side of the fold lies where it lay, the other is already the next page
 * or the back of this one. All lengths count from the side on which the book begins.
 */
export class PageTurner {
  /** Where the paper is folded: 1 at its outer edge, 0 at the spine. */
  readonly #fold = new AnimatedValue(1, { lowerBound: 0, upperBound: 1 })
  readonly #leaves = new Map<number, HTMLElement>()
  readonly #onArrived: (spread: number) => void
  #book: Book = { pageWidth: 0, pagesPerSpread: 1, isRightToLeft: false }
  #spread = 0
  #turn: Turn | undefined
  /** The back of a single page, and the shadow beside the fold. */
  back: HTMLElement | null = null
  shadow: HTMLElement | null = null

  constructor(onArrived: (spread: number) => void) {
    this.#onArrived = onArrived
    this.#fold.subscribe(() => this.draw())
  }

  attach(page: number, leaf: HTMLElement): () => void {
    this.#leaves.set(page, leaf)
    return () => {
      if (this.#leaves.get(page) === leaf) this.#leaves.delete(page)
    }
  }

  /** After every change of what is in the document. */
  show(spread: number, book: Book): void {
    const isSame =
      book.pageWidth === this.#book.pageWidth && book.pagesPerSpread === this.#book.pagesPerSpread
    this.#book = book
    if (!this.#turn || !isSame) {
      this.#turn = undefined
      this.#fold.stop()
      this.#spread = spread
    }
    this.draw()
  }

  get isTurning(): boolean {
    return this.#turn !== undefined
  }

  /** The leaves of both spreads must be there. */
  begin(target: number): void {
    const isForward = target > this.#spread
    const [lower, upper] = isForward ? [this.#spread, target] : [target, this.#spread]
    this.#turn = { lower, upper, target }
    this.#fold.set(isForward ? 1 : 0)
    this.draw()
  }

  /** The finger has moved so far towards the other page. */
  drag(distance: number): void {
    const { pageWidth, pagesPerSpread } = this.#book
    const turn = this.#turn
    if (!turn || pageWidth === 0) return
    const isForward = turn.target === turn.upper
    // The edge of the paper stays at the finger; that of a single page comes back from beyond the window.
    const share = Math.max(distance, 0) / (pageWidth * (isForward || pagesPerSpread === 2 ? 2 : 1))
    this.#fold.set(isForward ? 1 - share : share)
  }

  /** Lets the leaf fall to the other side, or back. */
  async release(isTurned: boolean): Promise<void> {
    const turn = this.#turn
    if (!turn) return
    const end = (turn.target === turn.upper) === isTurned ? 0 : 1
    const durationMs = Math.max(shortestMs, turnMs * Math.abs(end - this.#fold.value))
    const hasArrived = await this.#fold.animateTo(end, { durationMs, curve: easeInOutCubic })
    if (hasArrived && this.#turn === turn) this.#end(isTurned ? turn.target : this.#spread)
  }

  /** Whoever wants the next page already has this one. */
  finish(): void {
    const turn = this.#turn
    if (!turn) return
    this.#fold.stop()
    this.#end(turn.target)
  }

  #end(spread: number): void {
    const hasChanged = spread !== this.#spread
    this.#turn = undefined
    this.#spread = spread
    this.draw()
    if (hasChanged) this.#onArrived(spread)
  }

  draw(): void {
    const { pageWidth, pagesPerSpread } = this.#book
    const spine = (pagesPerSpread - 1) * pageWidth
    const fold = this.#fold.value * pageWidth
    const turn = this.#turn
    for (const [page, leaf] of this.#leaves) {
      const spread = Math.floor(page / pagesPerSpread)
      const side = page % pagesPerSpread
      const isFirstOfTwo = pagesPerSpread === 2 && side === 0
      if (!turn) this.#place(leaf, spread === this.#spread ? { left: side * pageWidth } : undefined)
      else if (spread === turn.lower) {
        if (isFirstOfTwo) this.#place(leaf, { left: 0 })
        else this.#place(leaf, { left: spine + fold - pageWidth, moved: pageWidth - fold, order: 1 })
      } else if (spread === turn.upper) {
        if (isFirstOfTwo) this.#place(leaf, { left: fold, moved: fold, order: 3, curl: pageWidth - fold })
        else this.#place(leaf, { left: spine })
      } else this.#place(leaf, undefined)
    }
    const hasBack = turn && pagesPerSpread === 1
    if (this.back) {
      const place = { left: fold - pageWidth, moved: fold, order: 3, curl: pageWidth - fold }
      this.#place(this.back, hasBack ? place : undefined)
    }
    if (this.shadow) {
      this.shadow.style.visibility = turn ? '' : 'hidden'
      this.shadow.style.transform = this.#along(spine + fold)
      this.shadow.style.opacity = String(Math.min(1, (1 - this.#fold.value) * 6))
    }
  }

  /** The leaf cuts its sheet where it ends, and the sheet lies where the paper does. */
  #place(
    leaf: HTMLElement,
    place: { left: number; moved?: number; order?: number; curl?: number } | undefined,
  ): void {
    const sheet = leaf.firstElementChild as HTMLElement
    leaf.style.visibility = place ? '' : 'hidden'
    const isInert = !place || this.#turn !== undefined
    if (isInert !== leaf.inert) leaf.inert = isInert
    if (!place) return
    const { left, moved = 0, order = 0, curl } = place
    leaf.style.zIndex = String(order)
    leaf.style.transform = this.#along(left)
    sheet.style.transform = this.#along(moved)
    const shade = sheet.lastElementChild as HTMLElement
    shade.style.visibility = curl === undefined ? 'hidden' : ''
    if (curl !== undefined) shade.style.transform = this.#along(curl - curlWidth)
  }

  #along(distance: number): string {
    return `translateX(${this.#book.isRightToLeft ? -distance : distance}px)`
  }
}
