import { longest } from '../../../protocol/page_lengths.ts'
import type {
  DocumentState,
  GivenDocumentState,
  ReadLine,
  ScrollPlace,
} from '../../../protocol/page_reports.ts'
import { originalTextOf } from '../original_text.ts'
import { report, world } from '../world.ts'
import { readLoad } from './document_load.ts'
import { readFormText, readSentText } from './form_text.ts'
import { mayEmptyEditors, takeBackLost } from './given_to_editors.ts'
import { findReadLine } from './reading_place.ts'
import { noteRefilled, restoreFormText, takeBackMisplaced } from './restored_text.ts'
import { lookAtSession } from './session.ts'
import { noteFieldsAfter, noteSetFields } from './set_fields.ts'
import { followTakenText, noteKnownText } from './taken_text.ts'

/** How long a page may build itself up until it stays as it is. */
const restoringMs = 15_000
/** How long a press may take to open a field. */
const openingMs = 3000

const scrolled = new Set<Element>()
/** What the window knows to have changed: nothing, something, or what was typed. */
let told: 'nothing' | 'something' | 'typing' = 'nothing'
/** Whether it may know of texts. */
let mayHoldText = false

export function noteScrolled({ target }: Event): void {
  const isDocument = target === document || target === visualViewport
  const element = isDocument ? document.scrollingElement : target
  if (element instanceof Element) scrolled.add(element)
  if (told !== 'nothing') return
  told = 'something'
  report('stateChanged', false)
}

/** One word is enough until the window asks. */
export function noteTyped(): void {
  mayHoldText = true
  if (told === 'typing') return
  told = 'typing'
  report('stateChanged', true)
}

/** A page may take its time to enter what was chosen with a press. */
export function noteActed(): void {
  noteFieldsAfter(noteTyped)
  if (mayHoldText) followTakenText(noteTyped)
  restoreAgain()
}

export function noteKeyboard({ target }: Event): void {
  if (target === window) restoreAgain()
}

export function notePageShown({ target }: Event): void {
  if (target !== document) return
  if (noteRefilled(restoring.fields)) noteTyped()
  if (window.top !== window) report('frameCame', null)
}

/** What is still to be restored counts as if it were there. */
let restoring: DocumentState = { scrollPlaces: [], fields: [] }
let restoringEnd = new AbortController()
/** For fields that a press opens, or that take a text only once the keyboard is there. */
let restoreAgain = () => {}

world.answer('documentState', (): DocumentState => {
  told = 'nothing'
  lookAtSession()
  const state = readState()
  noteKnownText()
  return state
})

/** Once it is on its way out, the engine lets the document answer nothing any more. */
export function reportLastState(): void {
  // Pages also empty fields long after a press, when what was written has been taken.
  if (noteSetFields() || told !== 'nothing' || mayHoldText)
    report('lastState', { ...readState(), sent: readSentText() })
}

function readState(): DocumentState {
  noteSetFields()
  const stillComing = restoring.scrollPlaces.map(({ path }) => path)
  const places = readScrollPlaces().filter(({ path }) => !stillComing.includes(path))
  return {
    scrollPlaces: [...places, ...restoring.scrollPlaces],
    fields: [...readFormText(), ...restoring.fields],
  }
}

function readScrollPlaces(): ScrollPlace[] {
  const places: ScrollPlace[] = []
  for (const element of scrolled) {
    const isDocument = element === document.scrollingElement
    const { x, y } = isDocument ? seenPlace() : { x: element.scrollLeft, y: element.scrollTop }
    if (!element.isConnected || (x === 0 && y === 0)) scrolled.delete(element)
    else places.push({ path: pathOf(element), x, y, line: isDocument ? readLine() : undefined })
  }
  return places.filter(({ path }) => path.length <= longest.text).slice(0, longest.list)
}

/** In a page that is wider than its phone, a person moves on within what the page takes for its window. */
function seenPlace(): { readonly x: number; readonly y: number } {
  // A page comes back at its usual size: what fingers had enlarged lies elsewhere from side to side.
  return { x: document.scrollingElement?.scrollLeft ?? 0, y: visualViewport?.pageTop ?? 0 }
}

function readLine(): ReadLine | undefined {
  const element = findReadLine()
  if (!element) return undefined
  const line = { path: pathOf(element), start: startOf(element), top: topOf(element) }
  return line.start && line.path.length <= longest.text ? line : undefined
}

function startOf(element: Element): string {
  return originalTextOf(element).trim().slice(0, 40)
}

function topOf(element: Element): number {
  return element.getBoundingClientRect().top - (visualViewport?.offsetTop ?? 0)
}

function pathOf(element: Element): string {
  const id = element.getAttribute('id')
  if (id && id.length <= longest.name) return `#${CSS.escape(id)}`
  const parent = element.parentElement
  return parent ? `${pathOf(parent)}>:nth-child(${[...parent.children].indexOf(element) + 1})` : ':root'
}

/** What isn't there yet is waited for. A person who goes on by themselves chooses the place, and still wants the text. */
world.answer('restoreDocumentState', (state) => {
  const given = state as GivenDocumentState
  const { isKnownToEngine = false } = given
  // Whoever loads a page anew wants it as it is.
  if (isKnownToEngine && readLoad()?.type !== 'back_forward') return
  restoringEnd.abort()
  restoring = given
  if (isKnownToEngine) takeBackMisplaced(given.fields)
  mayHoldText = true
  // The window asks only those frames that have told it of something, and would forget this one's text.
  if (window.top !== window) noteTyped()
  let endsAt = performance.now() + restoringMs
  let isLooking = true
  const { href } = location
  const end = new AbortController()
  restoringEnd = end
  const stayHere = ({ isTrusted }: Event) => {
    if (isTrusted) restoring = { ...restoring, scrollPlaces: [] }
  }
  for (const type of ['pointerdown', 'wheel', 'keydown']) {
    addEventListener(type, stayHere, { capture: true, passive: true, signal: end.signal })
  }
  const giveBack = () => {
    // Whoever has gone on to another conversation must not find the words for the last one there.
    const isElsewhere = navigator.userActivation.hasBeenActive && location.href !== href
    const wanted = isElsewhere ? [] : [...restoring.fields, ...takeBackLost()]
    const isMoving = mayEngineMove()
    restoring = {
      scrollPlaces: restoring.scrollPlaces.filter((place) => !scrollTo(place) || isMoving),
      fields: restoreFormText(wanted, { isBuilt: isBuilt(), isKnownToEngine }),
    }
  }
  // Scripts that take over a field may look into it before the next frame.
  document.addEventListener('readystatechange', giveBack, { once: true, signal: end.signal })
  const restore = () => {
    if (restoringEnd !== end) return
    giveBack()
    const isDone = restoring.fields.length === 0 && restoring.scrollPlaces.length === 0 && !mayEmptyEditors()
    isLooking = !isDone && performance.now() < endsAt
    // Not a timer: those stand still in a page without scripts of its own.
    if (isLooking) return void requestAnimationFrame(restore)
    // An error may stand where the form was: whoever goes there once more still wants the text.
    restoring = { scrollPlaces: [], fields: restoring.fields }
    end.abort()
  }
  restoreAgain = () => {
    if (restoring.fields.length === 0) return
    endsAt = Math.max(endsAt, performance.now() + openingMs)
    if (!isLooking) requestAnimationFrame(restore)
    isLooking = true
  }
  restore()
})

/** At the end of a step through the history the engine brings the page to where it has left it itself: to its beginning. */
function mayEngineMove(): boolean {
  const load = readLoad()
  return load?.type === 'back_forward' && load.loadEventEnd === 0
}

/** The page's own scripts have set up its fields: what they find there before, many of them throw away. */
function isBuilt(): boolean {
  const load = readLoad()
  return document.readyState === 'complete' || (load?.domContentLoadedEventEnd ?? 0) > 0
}

function scrollTo(place: ScrollPlace): boolean {
  const { path, x, y } = place
  const element = document.querySelector(path)
  if (!element) return false
  if (element === document.scrollingElement) return showAgain(element, place)
  const { scrollHeight, clientHeight, scrollWidth, clientWidth } = element
  if (scrollHeight - clientHeight < Math.floor(y) || scrollWidth - clientWidth < Math.floor(x)) return false
  element.scrollTo({ left: x, top: y, behavior: 'instant' })
  return true
}

/** Where a page ended that was too short for its place. */
let shortEnd: number | undefined

/** The engine has to help: within what a page takes for its window, no script moves on. */
function showAgain(root: Element, { x, y: before, line }: ScrollPlace): boolean {
  const element = line && document.querySelector(line.path)
  const isSame = element && startOf(element) === line.start
  if (line && !isSame && !isBuilt()) return false
  const wanted = isSame ? Math.max(0, seenPlace().y + topOf(element) - line.top) : before
  const { width, height } = visualViewport as VisualViewport
  const end = Math.max(0, root.scrollHeight - height)
  const isShort = end < Math.floor(wanted)
  // It was longer in another language, or more is still to come: until then, its end is nearest.
  if (isShort && (document.readyState !== 'complete' || end === shortEnd)) return false
  shortEnd = isShort ? end : undefined
  const y = Math.min(wanted, end)
  root.scrollTo({ left: x, top: y, behavior: 'instant' })
  const seen = seenPlace()
  if (Math.abs(seen.x - x) >= 1 || Math.abs(seen.y - y) >= 1) {
    const ratio = devicePixelRatio
    report('sight', { x: x * ratio, y: y * ratio, width: width * ratio, height: height * ratio })
  }
  return !isShort
}
