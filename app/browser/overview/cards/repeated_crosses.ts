import type { GridGeometry } from '../grid_geometry.ts'

/** What counts of a click, in the window's coordinates. */
interface CrossPress {
  readonly clientX: number
  readonly clientY: number
  readonly timeStamp: number
}

/** Whoever presses the same place again within so long still means what they saw there. */
const patienceMs = 1000
/** As long after a press that has found nothing to close: only who goes on like that does not mean to open what is there. */
const rhythmMs = 600
/** Nobody sees so soon what comes next: it is the second half of a double click. */
const twiceMs = 220
/** The size of the corner in which a card has its cross. */
const crossSize = 44

let latest: CrossPress | undefined

/** A cross has been pressed: its card goes, and others come to its place under the pointer. */
export function noteCross({ clientX, clientY, timeStamp }: CrossPress): void {
  latest = { clientX, clientY, timeStamp }
}

/** No card has its cross there any more. */
export function noteMissedCross({ timeStamp, ...place }: CrossPress): void {
  latest = { ...place, timeStamp: timeStamp - patienceMs + rhythmMs }
}

/**
 * Whether a press goes on with closing: `again` for the next card, `twice` when it still belongs to the press before.
 * Cards may be on their way just then, and what is under the pointer is not what the person aimed at.
 */
export function repeatsCross({ clientX, clientY, timeStamp }: CrossPress): 'again' | 'twice' | undefined {
  if (!latest || timeStamp - latest.timeStamp > patienceMs) return undefined
  const distance = Math.max(Math.abs(clientX - latest.clientX), Math.abs(clientY - latest.clientY))
  if (distance > crossSize / 2) return undefined
  return timeStamp - latest.timeStamp < twiceMs ? 'twice' : 'again'
}

interface Cards {
  readonly geometry: GridGeometry
  /** Those that stay, in their order. */
  readonly tabIds: readonly string[]
  readonly offset: number
}

/** Whose cross will be at this place of the grid once all cards have come to rest. */
export function cardWithCrossAt(
  { x, y }: { readonly x: number; readonly y: number },
  { geometry, tabIds, offset }: Cards,
): string | undefined {
  const top = y + geometry.offsetWithin(offset, tabIds.length)
  return tabIds.find((_, index) => {
    const card = geometry.cardAt(index)
    const right = card.left + card.width
    return x > right - crossSize && x <= right && top >= card.top && top < card.top + crossSize
  })
}
