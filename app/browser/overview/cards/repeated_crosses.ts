import { type Aim, type CardOrder, cardUnder, crossSize } from './seen_cards.ts'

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

/** The latest first. Whoever closes two beside each other goes from one place to the other and back. */
let recent: readonly CrossPress[] = []

/** A cross has been pressed: its card goes, and others come to its place under the pointer. */
export function noteCross({ clientX, clientY, timeStamp }: CrossPress): void {
  const press = { clientX, clientY, timeStamp }
  recent = [press, ...recent.filter((earlier) => isRecent(earlier, press) && !isNear(earlier, press))]
}

/** No card has its cross there any more. */
export function noteMissedCross({ timeStamp, ...place }: CrossPress): void {
  noteCross({ ...place, timeStamp: timeStamp - patienceMs + rhythmMs })
}

/**
 * Whether a press goes on with closing: `again` for the next card, `twice` when it still belongs to the press before.
 * Cards may be on their way just then, and what is under the pointer is not what the person aimed at.
 */
export function repeatsCross(press: CrossPress): 'again' | 'twice' | undefined {
  const earlier = recent.find((one) => isRecent(one, press) && isNear(one, press))
  if (!earlier) return undefined
  return press.timeStamp - earlier.timeStamp < twiceMs ? 'twice' : 'again'
}

function isRecent(earlier: CrossPress, press: CrossPress): boolean {
  return press.timeStamp - earlier.timeStamp <= patienceMs
}

function isNear(one: CrossPress, other: CrossPress): boolean {
  const distance = Math.max(Math.abs(one.clientX - other.clientX), Math.abs(one.clientY - other.clientY))
  return distance <= crossSize / 2
}

/** Whose cross will be at this place of the grid once all cards that stay have come to rest. */
export function cardWithCrossAt(
  place: { readonly x: number; readonly y: number },
  { geometry, tabIds, offset }: CardOrder,
): Aim | undefined {
  const aim = cardUnder(place, { geometry, tabIds, offset: geometry.offsetWithin(offset, tabIds.length) })
  return aim?.isCross ? aim : undefined
}
