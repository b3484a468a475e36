/**
 * Between the words of a document lies nothing: there the engine neither begins to mark nor goes on, and whoever wants a
 * whole line begins a little before it and ends in the white behind it. From there the marking is led by hand.
 */
export function markBesideWords(layer: HTMLElement, signal: AbortSignal): void {
  const begin = (press: MouseEvent) => {
    const selection = getSelection()
    // Between two marked lines, too, a person asks for the menu of both. The engine would forget them.
    if (press.button === 2 && selection && isAmongMarked(selection, press)) press.preventDefault()
    if (press.button !== 0 || !selection) return
    // From an end that isn't drawn the engine would mark only what is.
    const isOnWords = isWords(press.target) && !press.shiftKey
    // It is carried elsewhere.
    if (isOnWords && press.detail === 1 && isMarked(selection, press)) return
    if (!isOnWords || press.detail === 3) {
      const place = placeNear(layer, press)
      if (!place) return
      press.preventDefault()
      if (press.detail === 3) return markLine(selection, place.text)
      if (press.shiftKey && selection.rangeCount > 0) selection.extend(place.text, place.offset)
      else selection.collapse(place.text, place.offset)
    }
    const ending = new AbortController()
    const follow = (move: MouseEvent) => {
      if (!(move.buttons & 1)) return ending.abort()
      // The engine goes on by itself there, also by whole words.
      if (isOnWords && isWords(move.target)) return
      const place = placeNear(layerAt(layer, move), move, selection.focusNode)
      if (place) selection.extend(place.text, place.offset)
    }
    addEventListener('mousemove', follow, { signal: ending.signal })
    // The engine takes what was marked by hand for something to carry.
    addEventListener('dragstart', (event) => event.preventDefault(), { signal: ending.signal })
    addEventListener('mouseup', () => ending.abort(), { signal: ending.signal })
  }
  layer.addEventListener('mousedown', begin, { signal })
  // What the library puts between the words is no part of what is marked.
  const askBetween = (event: MouseEvent) => {
    if (event.target === layer || isWords(event.target)) return
    event.preventDefault()
    event.stopPropagation()
    layer.dispatchEvent(new PointerEvent('contextmenu', event))
  }
  layer.addEventListener('contextmenu', askBetween, { signal })
}

interface Point {
  readonly clientX: number
  readonly clientY: number
}

/** What the library has made of some words in one font. */
interface Piece {
  readonly text: Text
  readonly box: DOMRect
}

function isWords(target: EventTarget | null): boolean {
  return target instanceof HTMLSpanElement && target.closest('.textLayer') !== null
}

function isMarked(selection: Selection, { clientX: x, clientY: y }: Point): boolean {
  const boxes = selection.rangeCount > 0 ? selection.getRangeAt(0).getClientRects() : []
  return [...boxes].some((box) => beside(box, x) === 0 && above(box, y) <= 0)
}

function isAmongMarked(selection: Selection, { clientX: x, clientY: y }: Point): boolean {
  const box = selection.rangeCount > 0 ? selection.getRangeAt(0).getBoundingClientRect() : new DOMRect()
  return !selection.isCollapsed && beside(box, x) === 0 && above(box, y) <= 0
}

/** The engine takes one piece for all, and a line with a word in bold letters has three. */
function markLine(selection: Selection, { parentElement }: Text): void {
  let [first, last] = [parentElement as Element, parentElement as Element]
  while (first.previousElementSibling instanceof HTMLSpanElement) first = first.previousElementSibling
  while (last.nextElementSibling instanceof HTMLSpanElement) last = last.nextElementSibling
  selection.setBaseAndExtent(first.firstChild ?? first, 0, last.firstChild ?? last, last.textContent.length)
}

function layerAt(layer: HTMLElement, { clientY }: Point): HTMLElement {
  const layers = layer.closest('.pdfViewer')?.querySelectorAll<HTMLElement>('.textLayer') ?? []
  return least([...layers], (each) => above(each.getBoundingClientRect(), clientY)) ?? layer
}

/** As the name of a journal along a page's edge. Its box is beside every line. */
function isUpright(text: Text, box: DOMRect): boolean {
  return text.length > 3 && box.height > 2 * box.width
}

/** In the column of the words around the point, or else of what was marked last, as long as it is beside that. */
function placeNear(layer: HTMLElement, { clientX: x, clientY: y }: Point, last?: Node | null) {
  const pieces = [...layer.children].flatMap((element): Piece[] => {
    const [text, box] = [element.firstChild, element.getBoundingClientRect()]
    return text instanceof Text && !isUpright(text, box) ? [{ text, box }] : []
  })
  const at = pieces.find(({ box }) => beside(box, x) === 0 && above(box, y) < box.height / 2)
  const columns = columnsOf(pieces, layer.getBoundingClientRect().height)
  const lastColumn = columns.find((each) => each.some(({ text }) => text === last))
  const isBesideLast = lastColumn && above(boxOf(lastColumn), y) <= 0
  // On the way past a page's head or foot nobody wants to go there.
  const others = last ? columns.filter((each) => each === lastColumn || hasManyLines(each)) : columns
  const column =
    columns.find((each) => each.some((piece) => piece === at)) ??
    (isBesideLast ? lastColumn : least(others, (each) => distance(boxOf(each), x, y))) ??
    []
  const nearest = least(column, ({ box }) => above(box, y))
  if (!nearest) return undefined
  const line = column.filter((each) => isSameLine(each, nearest))
  const text = least(line, ({ box }) => beside(box, x))?.text
  return endOfMixedLine(line, x) ?? (text && { text, offset: offsetNear(text, x, y) })
}

/** Beside a line with Hebrew or Arabic: what stands outermost may be read towards its middle, and would be left out. */
function endOfMixedLine(line: readonly Piece[], x: number) {
  const [first, last] = [line[0], line.at(-1)]
  const isFromRight = ({ text }: Piece) => text.parentElement?.dir === 'rtl'
  const box = boxOf(line)
  if (!first || !last || !line.some(isFromRight) || beside(box, x) === 0) return undefined
  const beginsRight = first === last ? isFromRight(first) : first.box.left > last.box.left
  return x > box.right === beginsRight
    ? { text: first.text, offset: 0 }
    : { text: last.text, offset: last.text.length }
}

/**
 * What is read on the way down, until it goes up again. Browsers print a page's head and foot one after the other, and
 * pictures in rows: after the last caption of a row comes the first one of the next.
 */
function columnsOf(pieces: readonly Piece[], pageHeight: number): readonly (readonly Piece[])[] {
  const columns: Piece[][] = []
  for (const line of linesOf(pieces)) {
    const [column, { top, right, bottom }] = [columns.at(-1), boxOf(line)]
    const before = column?.at(-1)?.box
    const reachesLine = (each: readonly Piece[]) => each.some(({ box }) => box.left < right)
    const goesOn =
      before &&
      bottom >= before.top - before.height &&
      top - before.bottom < pageHeight / 2 &&
      (reachesLine(column) || !columns.some(reachesLine))
    if (goesOn) column.push(...line)
    else columns.push([...line])
  }
  return columns
}

function linesOf(pieces: readonly Piece[]): readonly (readonly Piece[])[] {
  const lines: Piece[][] = []
  for (const piece of pieces) {
    const line = lines.at(-1)
    const before = line?.at(-1)
    if (line && before && isSameLine(before, piece)) line.push(piece)
    else lines.push([piece])
  }
  return lines
}

function isSameLine({ box: one }: Piece, { box: other }: Piece): boolean {
  return above(one, middle(other)) < 0 || above(other, middle(one)) < 0
}

function hasManyLines(column: readonly Piece[]): boolean {
  return boxOf(column).height > 2 * (column[0]?.box.height ?? 0)
}

function boxOf(column: readonly Piece[]): DOMRect {
  const [left, top] = [
    Math.min(...column.map(({ box }) => box.left)),
    Math.min(...column.map(({ box }) => box.top)),
  ]
  const right = Math.max(...column.map(({ box }) => box.right))
  const bottom = Math.max(...column.map(({ box }) => box.bottom))
  return new DOMRect(left, top, right - left, bottom - top)
}

function offsetNear(text: Text, x: number, y: number): number {
  const offsets = Array.from({ length: text.length + 1 }, (_, offset) => offset)
  const gap = new Range()
  const nearest = least(offsets, (offset) => {
    gap.setStart(text, offset)
    gap.collapse(true)
    const box = gap.getBoundingClientRect()
    return Math.hypot(box.left - x, middle(box) - y)
  })
  return nearest ?? 0
}

function middle({ top, bottom }: DOMRect): number {
  return (top + bottom) / 2
}

/** How far the point is above or below; less than nothing inside. */
function above(box: DOMRect, y: number): number {
  return Math.abs(middle(box) - y) - box.height / 2
}

function beside({ left, right }: DOMRect, x: number): number {
  return Math.max(left - x, x - right, 0)
}

function distance(box: DOMRect, x: number, y: number): number {
  return Math.hypot(beside(box, x), Math.max(above(box, y), 0))
}

function least<T>(all: readonly T[], measure: (each: T) => number): T | undefined {
  let [found, size]: [T | undefined, number] = [undefined, Number.POSITIVE_INFINITY]
  for (const each of all) {
    const measured = measure(each)
    if (measured < size) [found, size] = [each, measured]
  }
  return found
}
