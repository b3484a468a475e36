/** What the person reads stands about here, as a share of the window's height. */
const readingHeight = 0.35
/** A burst of wheel events is one movement. */
const movementMs = 300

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
  const element = document
    .elementsFromPoint(innerWidth / 2, innerHeight * readingHeight)
    .find((candidate) => !isHeldInPlace(candidate))
  const scroller = element && scrollerOf(element)
  if (scroller) notePlaceOf(element, scroller)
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
