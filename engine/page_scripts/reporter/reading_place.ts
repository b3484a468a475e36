/** What the person reads stands about here, as shares of the window's height; what comes first is looked at first. */
const readingHeights = [0.4, 0.5, 0.3, 0.6, 0.2]
/** A burst of wheel events is one movement. */
const movementMs = 300
/** A page has mostly done by then what a click asks of it. */
const doneWithinMs = 100

interface ReadingPlace {
  readonly element: Element
  readonly scroller: Element
  readonly top: number
  readonly scrolledTo: number
  readonly width: number
}

let place: ReadingPlace | undefined
let notedAtMs = -Infinity

export function noteReadingPlace({ type, timeStamp }: Event): void {
  const isSameMovement = type === 'wheel' && timeStamp - notedAtMs < movementMs
  notedAtMs = timeStamp
  if (isSameMovement || window.top !== window) return
  const element = findReadElement()
  const scroller = element && scrollerOf(element)
  if (scroller) notePlaceOf(element, scroller)
}

/** A click may put a table into another order, and what was read there somewhere else. */
export function noteReadingPlaceAfter(click: Event): void {
  setTimeout(() => noteReadingPlace(click), doneWithinMs)
}

/** What is read in the document itself, for whoever wants to find it again. */
export function findReadLine(): Element | undefined {
  const element = findReadElement()
  const isLine = element && element.clientHeight < innerHeight / 2
  return isLine && scrollerOf(element) === document.scrollingElement ? element : undefined
}

/** A line or a picture, where there is one: a section may grow before what is read in it. */
function findReadElement(): Element | undefined {
  const { offsetLeft, offsetTop, width, height } = visualViewport as VisualViewport
  const found = readingHeights.flatMap((share) =>
    document
      .elementsFromPoint(offsetLeft + width / 2, offsetTop + height * share)
      .filter((element) => !isHeldInPlace(element))
      .slice(0, 1),
  )
  return found.find((element) => element.clientHeight < innerHeight / 2) ?? found[0]
}

/**
 * Our bars give way to the page and come back. Sections as high as the window grow with it and would push away what is
 * being read, which the engine doesn't notice.
 */
export function keepReadingPlace(): void {
  if (!place?.element.isConnected || place.width !== innerWidth) return
  const { element, scroller, top, scrolledTo } = place
  const moved = element.getBoundingClientRect().top - (top - (scroller.scrollTop - scrolledTo))
  if (Math.abs(moved) >= 1) scroller.scrollBy({ top: moved, behavior: 'instant' })
  notePlaceOf(element, scroller)
}

function notePlaceOf(element: Element, scroller: Element): void {
  const { top } = element.getBoundingClientRect()
  place = { element, scroller, top, scrolledTo: scroller.scrollTop, width: innerWidth }
}

/** A header stays where it is, whatever happens below it. */
function isHeldInPlace(element: Element | null): boolean {
  for (let each = element; each; each = each.parentElement) {
    if (['fixed', 'sticky'].includes(getComputedStyle(each).position)) return true
  }
  return false
}

function scrollerOf(element: Element): Element | null {
  for (let each = element.parentElement; each && each !== document.body; each = each.parentElement) {
    const isScroller =
      each.scrollHeight > each.clientHeight && /auto|scroll/.test(getComputedStyle(each).overflowY)
    if (isScroller) return each
  }
  return document.scrollingElement
}
