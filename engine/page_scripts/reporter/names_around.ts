import { originalOf } from '../original_text.ts'
import { contentOf } from './changed_fields.ts'
import { isTextField } from './form_fields.ts'

/** What a list has many of: each with fields like those of the others. */
const rows = 'tr, li, article, [role=row], [role=listitem], [role=article]'

interface Place {
  /** How it began before anything was written there: in a new copy of the page it begins so again. */
  readonly name: string
  /** How it began when the person left it. */
  said: string
  /** What was written there by then. */
  readonly texts: Map<HTMLElement, string>
}

/** Rows and labels around what was written. Amounts and counts change there with each letter. */
const places = new WeakMap<Element, Place>()
/** Those that the person is in. */
const entered = new Set<Element>()
/** What was written in last, while a text stands there. */
let filled: HTMLElement | undefined

/** How a row or a label begins when nothing is written there. */
export function beginningBefore(element: Element): string {
  const now = beginningNow(element)
  const place = places.get(element)
  return place && (entered.has(element) || isSame(place, now)) ? place.name : now
}

export function rowAround(field: Element): Element | null | undefined {
  return field.parentElement?.closest(rows)
}

/** To be called before the page hears of what is written there. */
export function keepNamesAround(field: HTMLElement): void {
  for (const element of namedAround(field)) {
    const place = places.get(element)
    const texts = place?.texts ?? new Map<HTMLElement, string>()
    if (!entered.has(element)) places.set(element, { name: beginningBefore(element), said: '', texts })
    entered.add(element)
    texts.set(field, '')
  }
}

export function noteWritingIn(field: HTMLElement, isDone: boolean): void {
  // A page that has taken a text may ask for the next one in the same place.
  const isTaken = !isDone && filled && !(filled.isConnected && contentOf(filled) !== '')
  if (isTaken) forgetEntered()
  else if (!namedAround(field).every((element) => entered.has(element))) leavePlaces()
  keepNamesAround(field)
  if (isDone) filled = isTextField(field) && field.value !== '' ? field : undefined
}

/** Where the page has drawn the row anew, with what was written there. */
export function moveRowName(from: HTMLElement, to: HTMLElement): void {
  const [row, next] = [rowAround(from), rowAround(to)]
  if (!row || !next || row === next) return
  const [said, texts] = [beginningNow(next), new Map([[to, contentOf(to)]])]
  if (isSame({ said: beginningNow(row), texts }, said))
    places.set(next, { name: beginningBefore(row), said, texts })
}

/** With a press, a page may show another entry in the same place. */
export function noteLeavingPlaces({ target }: Event): void {
  const isInField = target instanceof Element && target.closest('input, textarea, select, label')
  if (!isInField) leavePlaces()
}

function leavePlaces(): void {
  for (const element of entered) {
    const place = places.get(element)
    if (!place) continue
    place.said = beginningNow(element)
    for (const field of place.texts.keys()) place.texts.set(field, contentOf(field))
  }
  entered.clear()
}

function forgetEntered(): void {
  for (const element of entered) places.delete(element)
  entered.clear()
}

/** A sum or a count may change later too, but what was written stands. */
function isSame({ said, texts }: Pick<Place, 'said' | 'texts'>, now: string): boolean {
  if (said === now) return true
  const [before, after] = [said, now].map((text) => text.replace(/\P{L}/gu, ''))
  const isNumber = before === after || before === '' || after === ''
  const written = [...texts].filter(([, text]) => text !== '')
  return isNumber && written.length > 0 && written.every(([field, text]) => contentOf(field) === text)
}

function namedAround(field: HTMLElement): Element[] {
  // Not its `labels`: for each field, the engine looks through the whole page for those.
  const label = field.closest('label')
  const found: Element[] = label ? [label] : []
  for (let row = rowAround(field); row; row = rowAround(row)) found.push(row)
  return found
}

function beginningNow(element: Element): string {
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const node = texts.currentNode as Text
    const text = originalOf(node).trim()
    // What is written or chosen there changes.
    const isFixed = !node.parentElement?.closest('textarea, select, [contenteditable], script, style')
    if (isFixed && text !== '') return text
  }
  return ''
}
