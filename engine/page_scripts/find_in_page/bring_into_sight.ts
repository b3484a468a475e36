import { report } from '../world.ts'
import { type Box, boxAround, commonPart, viewportBox } from './box.ts'
import { drawnParentOf } from './drawn_parent.ts'
import type { Marked } from './marked.ts'
import { Sight } from './sight.ts'

/** Scrolls all that the active match lies in, at once, and only where it isn't in sight. */
export function bringIntoSight(marked: Marked, coveredBelow: number): void {
  const root = document.scrollingElement ?? document.documentElement
  const viewport = viewportBox()
  const inSight = { ...viewport, bottom: viewport.bottom - coveredBelow }
  for (
    let holder: Element | null = marked.element;
    holder && holder !== root;
    holder = drawnParentOf(holder)
  ) {
    if (holder.scrollHeight > holder.clientHeight || holder.scrollWidth > holder.clientWidth) {
      const window = holder.getBoundingClientRect()
      // One that goes on below comes up with the page.
      const isWhole = window.top >= viewport.top && window.bottom <= viewport.bottom
      scroll(holder, activePlace(marked), isWhole ? commonPart(window, inSight) : window)
    }
    // The rest of the page would only scroll away under it.
    if (getComputedStyle(holder).position === 'fixed') return
  }
  const place = activePlace(marked)
  scroll(root, place, inSight, place && new Sight().isCovered(place, marked.element))
  moveSight(activePlace(marked), inSight)
}

/** Zoomed in, or in a page that is wider than its phone, a person sees only a piece of what the page scrolls. */
function moveSight(place: Box | undefined, inSight: Box): void {
  const { width, height, pageLeft, pageTop } = visualViewport as VisualViewport
  if (!place || (width >= innerWidth && height >= innerHeight)) return
  const left = distance(place.left, place.right, inSight.left, inSight.right)
  const top = distance(place.top, place.bottom, inSight.top, inSight.bottom)
  if (left === 0 && top === 0) return
  report('sight', {
    x: Math.max(0, pageLeft + left) * devicePixelRatio,
    y: Math.max(0, pageTop + top) * devicePixelRatio,
    width: width * devicePixelRatio,
    height: height * devicePixelRatio,
  })
}

function activePlace(marked: Marked): Box | undefined {
  const { active } = marked.marksAt(marked.locate())
  return active.length > 0 ? boxAround(active) : undefined
}

function scroll(scroller: Element, place: Box | undefined, window: Box, isCovered = false): void {
  if (!place) return
  const left = distance(place.left, place.right, window.left, window.right)
  const top = distance(place.top, place.bottom, window.top, window.bottom, isCovered)
  if (left !== 0 || top !== 0) scroller.scrollBy({ left, top, behavior: 'instant' })
}

/** To the middle, so that what is written around it can be read too. */
function distance(start: number, end: number, from: number, to: number, isCovered = false): number {
  return start >= from && end <= to && !isCovered ? 0 : (start + end - from - to) / 2
}
