import type { Rect } from '../../design/controls/chip_rects.ts'

export interface Size {
  readonly width: number
  readonly height: number
}

/** What of a grid is in sight, for one of another shape. */
export interface GridPlace {
  /** The first card of which at least half is to be seen. */
  readonly index: number
  /** Up to where it is hidden, as a part of its height, or how much room is above it. */
  readonly hidden: number
  readonly room: number
}

const gap = 24
/** Room for the buttons above the first row and the bar below the last one. */
const roomAbove = 86
const roomBelow = 116
/** Below a card's picture, for its title. */
export const titleHeight = 28
const tallestPicture = 1.55

/**
 * Where the cards of one window's grid stand, from the top of what can be scrolled. Flights need it also for cards that
 * are not in the document, so the grid itself takes its places from here.
 */
export class GridGeometry {
  readonly #viewport: Size
  readonly columns: number
  readonly #card: Size
  /** The same place is the same object, so that a card renders only when it gets another one. */
  readonly #places = new Map<number, Rect>()

  constructor(viewport: Size) {
    const { width, height } = viewport
    this.#viewport = viewport
    this.columns = width > height ? 4 : width / height >= 0.7 ? 3 : 2
    const cardWidth = Math.max((width - (this.columns + 1) * gap) / this.columns, 0)
    this.#card = {
      width: cardWidth,
      height: cardWidth * Math.min(height / Math.max(width, 1), tallestPicture) + titleHeight,
    }
  }

  cardAt(index: number): Rect {
    const known = this.#places.get(index)
    if (known) return known
    const { width, height } = this.#card
    const row = Math.floor(index / this.columns)
    const left = (index % this.columns) * (width + gap) + gap
    const place = { left, top: row * (height + gap) + roomAbove, width, height }
    this.#places.set(index, place)
    return place
  }

  pictureAt(index: number): Rect {
    const card = this.cardAt(index)
    return { ...card, height: Math.max(card.height - titleHeight, 0) }
  }

  heightOf(count: number): number {
    const rows = Math.ceil(count / this.columns)
    return rows === 0 ? roomAbove + roomBelow : roomAbove + rows * (this.#card.height + gap) - gap + roomBelow
  }

  lastOffset(count: number): number {
    return Math.max(this.heightOf(count) - this.#viewport.height, 0)
  }

  /**
   * Where a grid comes to rest that has become too short for where it was. Cards move by whole rows, so that a cross comes
   * to the place of the one that was pressed.
   */
  offsetWithin(offset: number, count: number): number {
    const excess = offset - this.lastOffset(count)
    if (excess < 0.5) return offset
    const rowHeight = this.#card.height + gap
    return Math.max(offset - Math.ceil((excess - 0.5) / rowHeight) * rowHeight, 0)
  }

  isFor({ width, height }: Size): boolean {
    return this.#viewport.width === width && this.#viewport.height === height
  }

  placeAt(offset: number): GridPlace {
    const { height } = this.#card
    const row = Math.max(Math.ceil((offset - roomAbove - height / 2) / (height + gap)), 0)
    const index = row * this.columns
    const above = this.cardAt(index).top - offset
    return { index, hidden: Math.max(-above, 0) / height, room: Math.max(above, 0) }
  }

  offsetOf({ index, hidden, room }: GridPlace, count: number): number {
    const { top, height } = this.cardAt(index)
    return Math.min(Math.max(top + hidden * height - room, 0), this.lastOffset(count))
  }

  /** How far to scroll so that the card is seen whole; as far as now, if it is. */
  offsetShowing(index: number, count: number, offset: number): number {
    const { top, height } = this.cardAt(index)
    const highest = top - roomAbove
    const lowest = top + height - (this.#viewport.height - roomBelow)
    const wanted = highest < offset ? highest : Math.max(offset, lowest)
    return Math.min(Math.max(wanted, 0), this.lastOffset(count))
  }

  /** The cards that are in sight or within the margin above and below, as first and last index. */
  cardsNear(offset: number, count: number, margin = this.#viewport.height * 0.15): readonly [number, number] {
    if (count === 0) return [0, -1]
    const rowHeight = this.#card.height + gap
    const top = Math.max(offset - margin, 0)
    const bottom = offset + this.#viewport.height + margin
    const firstRow = Math.max(Math.ceil((top - roomAbove - this.#card.height) / rowHeight), 0)
    const lastRow = Math.max(Math.floor((bottom - roomAbove) / rowHeight), 0)
    const last = Math.min((lastRow + 1) * this.columns, count) - 1
    return [Math.min(firstRow * this.columns, last), last]
  }
}
