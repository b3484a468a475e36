import type { GridGeometry } from '../grid_geometry.ts'

/** How the cards of a grid stand: their order, and how far it is scrolled. */
export interface CardOrder {
  readonly geometry: GridGeometry
  readonly tabIds: readonly string[]
  readonly offset: number
}

/** What a press means. */
export interface Aim {
  readonly tabId: string
  readonly isCross: boolean
}

/** Within so long people can't yet have seen that cards move, aimed anew and pressed. */
const noticedAfterMs = 500
/** The size of the corner in which a card has its cross. */
export const crossSize = 44

/** When cards come or go, the others move, and a press that was on its way meant what stood there before. */
export class SeenCards {
  #shown: CardOrder | undefined
  #earlier: readonly (CardOrder & { readonly untilMs: number })[] = []

  /** Still scrolled as the cards before were. */
  show(order: CardOrder, nowMs: number): void {
    const before = this.#shown
    this.#shown = order
    if (!before || isSame(before.tabIds, order.tabIds)) return
    const earlier = this.#earlier.filter(({ untilMs }) => isNew(untilMs, nowMs))
    this.#earlier = [...earlier, { ...before, offset: order.offset, untilMs: nowMs }]
  }

  /** What somebody saw who presses now; none if the cards have long stood as they do. */
  at(nowMs: number): CardOrder | undefined {
    return this.#earlier.find(({ untilMs }) => isNew(untilMs, nowMs))
  }
}

function isSame(some: readonly string[], others: readonly string[]): boolean {
  return some.length === others.length && some.every((id, index) => id === others[index])
}

function isNew(changedAtMs: number, nowMs: number): boolean {
  return nowMs - changedAtMs < noticedAfterMs
}

/** The card at this place of the grid's window. */
export function cardUnder(
  { x, y }: { readonly x: number; readonly y: number },
  { geometry, tabIds, offset }: CardOrder,
): Aim | undefined {
  const top = y + offset
  for (const [index, tabId] of tabIds.entries()) {
    const card = geometry.cardAt(index)
    const [fromRight, fromTop] = [card.left + card.width - x, top - card.top]
    if (fromRight < 0 || fromRight >= card.width || fromTop < 0 || fromTop >= card.height) continue
    return { tabId, isCross: fromRight < crossSize && fromTop < crossSize }
  }
  return undefined
}
