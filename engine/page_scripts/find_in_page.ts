import type { DocumentLayout, PrintedLine } from '../../protocol/framed_document.ts'
import type { MatchPlaces, SelectionAmongMatches } from '../../protocol/page_reports.ts'
import { bringIntoSight } from './find_in_page/bring_into_sight.ts'
import { addPageText, beginDocumentText } from './find_in_page/document_text.ts'
import { findMatches } from './find_in_page/find_matches.ts'
import { MarkWatch } from './find_in_page/mark_watch.ts'
import { MarkedField, MarkedText, type MarkedWords } from './find_in_page/marked.ts'
import { type PageText, readPageText } from './find_in_page/page_text.ts'
import { selectMatch } from './find_in_page/select_match.ts'
import { listenToPerson } from './listen.ts'
import { report, world } from './world.ts'

/**
 * Put into a frame only when somebody looks for something in its page. A page may read whatever stands in its document:
 * nothing of the search may, so the window draws the marks.
 */
const watch = new MarkWatch()
let matches: readonly MarkedWords[] = []
let active: MarkedWords | undefined
let searched: PageText | undefined
/** The person has put the cursor somewhere, or has typed, since the last step. */
let isUsed = false

/** At the end of the frame, in its pixels. */
let coveredBelow = 0

interface Wanted {
  readonly text: string
  readonly coveredBelow: number
}

world.answer('beginDocumentText', (layout) => beginDocumentText(layout as DocumentLayout))
world.answer('addPageText', (value) => {
  const { number, lines } = value as { readonly number: number; readonly lines: readonly PrintedLine[] }
  addPageText(number, lines)
})

world.answer('findAll', (value) => {
  isUsed = false
  active = undefined
  search(value as Wanted, readPageText())
  return { count: matches.length, first: Math.max(firstFromHere(), 0), selection: selectionInSight() }
})

/** For the next step: much may have come since, or have been put there anew. */
world.answer('findAgain', (value) => {
  isUsed = false
  const page = readPageText()
  if (isSame(page, searched)) {
    const at = active ? matches.indexOf(active) : -1
    return { count: matches.length, first: Math.max(firstFromHere(), 0), active: at < 0 ? undefined : at }
  }
  const before = active
  active = undefined
  search(value as Wanted, page)
  const first = Math.max(firstFromHere(), 0)
  return { count: matches.length, first, active: before && placeAmongMatches(before) }
})

function search({ text, coveredBelow: covered }: Wanted, page: PageText): void {
  // The page around a frame may have no room to scroll it up. A small frame keeps enough to show the match in.
  coveredBelow = parent === window ? covered : Math.min(covered, innerHeight / 2)
  searched = page
  matches = findMatches(page, text).map((match) =>
    'field' in match ? new MarkedField(match) : new MarkedText(match),
  )
  watch.begin(matches)
}

function isSame({ text, pieces }: PageText, other: PageText | undefined): boolean {
  return text === other?.text && pieces.every(({ node }, index) => node === other.pieces[index]?.node)
}

/** The match itself, else the last one before it, so that the next step leads to what follows. */
function placeAmongMatches(before: MarkedWords): number | undefined {
  const same = matches.findIndex((match) => match.isAt(before))
  if (same >= 0) return same
  if (!before.element.isConnected) return undefined
  const next = matches.findIndex(
    ({ element }) => before.element.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING,
  )
  return (next < 0 ? matches.length : next) - 1
}

/** Reading goes on from where the person is. What lies above is passed by its elements, as they are far fewer. */
function firstFromHere(): number {
  const isAbove = new Map<Element, boolean>()
  return matches.findIndex((match) => {
    const { element } = match
    if (!isAbove.has(element)) isAbove.set(element, element.getBoundingClientRect().bottom < 0)
    return !isAbove.get(element) && match.locate().some(({ bottom }) => bottom >= 0)
  })
}

function selectionInSight(): SelectionAmongMatches | undefined {
  const { activeElement } = document
  const selection = getSelection()
  // Of several frames the person was in the one that has the keyboard.
  if (!selection?.rangeCount || activeElement?.matches('iframe, frame')) return undefined
  const range = selection.getRangeAt(0)
  // Around a field it is empty, whatever is selected there.
  const place = range.collapsed ? activeElement : range
  if (!place || place === document.body) return undefined
  const { top, bottom } = place.getBoundingClientRect()
  if (bottom < 0 || top > innerHeight) return undefined
  const index = matches.findIndex((match) => match.compareWith(range) >= 0)
  return index < 0
    ? { index: matches.length, isMatch: false }
    : { index, isMatch: matches[index]?.compareWith(range) === 0 }
}

/** Without a match of this frame, all its marks are alike. */
world.answer('showMatch', (index) => {
  activate(index as number)
  if (active) bringIntoSight(active, coveredBelow)
  watch.lookNow(active)
})

/** Nothing moves. */
world.answer('markMatch', (index) => {
  activate(index as number)
  watch.lookNow(active, false)
})

function activate(index: number): void {
  if (active) active.isActive = false
  active = matches[index]
  if (active) active.isActive = true
}

/** Takes the matches of a frame inside this one. */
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

const noteUsed = () => {
  isUsed = true
}
listenToPerson({ click: noteUsed, beforeinput: noteUsed })
world.answer('isUsedSinceFound', () => isUsed)

world.answer('selectMatch', () => {
  if (active) selectMatch(active)
})

world.answer('clearMatches', clear)
// A page that is left may come back as it was.
addEventListener('pagehide', clear)

/** Some keyboards come up in steps. */
const stepMs = 100
let height = innerHeight
let wasInSight = false
let lowering: ReturnType<typeof setTimeout> | undefined
/** The field of the search calls the keyboard on the screen when its first match is already there. */
function noteHeight({ isTrusted }: Event): void {
  if (!isTrusted) return
  wasInSight ||= watch.showsActive
  clearTimeout(lowering)
  lowering = setTimeout(() => {
    if (wasInSight && innerHeight < height) report('matchLowered', null)
    wasInSight = false
    height = innerHeight
  }, stepMs)
}
// Before the marks are taken away for it.
if (window === top) addEventListener('resize', noteHeight, { capture: true })

function clear(): void {
  matches = []
  active = undefined
  searched = undefined
  watch.end()
}
