import type { MatchPlaces } from '../../protocol/page_reports.ts'
import { bringIntoSight } from './find_in_page/bring_into_sight.ts'
import { findMatches } from './find_in_page/find_matches.ts'
import { MarkWatch } from './find_in_page/mark_watch.ts'
import { MarkedText } from './find_in_page/marked.ts'
import { world } from './world.ts'

/**
 * Put into a frame only when somebody looks for something in its page. A page may read whatever stands in its document:
 * nothing of the search may, so the window draws the marks.
 */
const watch = new MarkWatch()
let matches: readonly MarkedText[] = []
let active: MarkedText | undefined

/** At the end of the frame, in its pixels. */
let coveredBelow = 0

world.answer('findAll', (value) => {
  const wanted = value as { readonly text: string; readonly coveredBelow: number }
  coveredBelow = wanted.coveredBelow
  matches = findMatches(wanted.text).map((match) => new MarkedText(match))
  active = undefined
  watch.begin(matches)
  return { count: matches.length, first: Math.max(firstFromHere(), 0) }
})

/** Reading goes on from where the person is. What lies above is passed by its elements, as they are far fewer. */
function firstFromHere(): number {
  const isAbove = new Map<Element, boolean>()
  return matches.findIndex((match) => {
    const { element } = match
    if (!isAbove.has(element)) isAbove.set(element, element.getBoundingClientRect().bottom < 0)
    return !isAbove.get(element) && match.locate().some(({ bottom }) => bottom >= 0)
  })
}

/** Without a match of this frame, all its marks are alike. */
world.answer('showMatch', (index) => {
  if (active) active.isActive = false
  active = matches[index as number]
  if (active) {
    active.isActive = true
    bringIntoSight(active, coveredBelow)
  }
  watch.lookNow(active)
})

/** Of a frame in this one. */
world.answer('placeFrameMatches', (value) => {
  const { frameId, element, places } = value as FrameMatches
  const frame = watch.placeFrame(frameId, element, places)
  if (!frame || !places.isAskedFor) return
  bringIntoSight(frame, coveredBelow)
  watch.lookNow(frame)
})

interface FrameMatches {
  readonly frameId: string
  readonly element: HTMLElement
  readonly places: MatchPlaces
}

world.answer('clearMatches', clear)
// A page that is left may come back as it was.
addEventListener('pagehide', clear)

function clear(): void {
  matches = []
  active = undefined
  watch.end()
}
