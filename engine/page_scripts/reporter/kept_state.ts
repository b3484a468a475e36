import type { DocumentState, ScrollPlace } from '../../../protocol/page_reports.ts'
import { report, world } from '../world.ts'
import { readFormText, restoreFormText } from './form_text.ts'

/** How long a page may build itself up until it stays as it is. */
const restoringMs = 15_000

const scrolled = new Set<Element>()
let isChangeTold = false

export function noteScrolled({ target }: Event): void {
  const element = target === document ? document.scrollingElement : target
  if (element instanceof Element) scrolled.add(element)
  noteStateChange()
}

/** One word is enough until the window asks. */
export function noteStateChange(): void {
  if (isChangeTold) return
  isChangeTold = true
  report('stateChanged', null)
}

world.answer('documentState', (): DocumentState => {
  isChangeTold = false
  return { scrollPlaces: readScrollPlaces(), fields: readFormText() }
})

function readScrollPlaces(): ScrollPlace[] {
  const places: ScrollPlace[] = []
  for (const element of scrolled) {
    const { scrollLeft: x, scrollTop: y } = element
    if (!element.isConnected || (x === 0 && y === 0)) scrolled.delete(element)
    else places.push({ path: pathOf(element), x, y })
  }
  return places
}

function pathOf(element: Element): string {
  const id = element.getAttribute('id')
  if (id) return `#${CSS.escape(id)}`
  const parent = element.parentElement
  return parent ? `${pathOf(parent)}>:nth-child(${[...parent.children].indexOf(element) + 1})` : ':root'
}

/** What isn't there yet is waited for, unless the person goes on by themselves. */
world.answer('restoreDocumentState', (state) => {
  const { scrollPlaces, fields } = state as DocumentState
  let [placesLeft, fieldsLeft] = [scrollPlaces, fields]
  const endsAt = performance.now() + restoringMs
  const person = new AbortController()
  for (const type of ['pointerdown', 'wheel', 'keydown']) {
    addEventListener(type, () => person.abort(), { capture: true, passive: true, signal: person.signal })
  }
  const restore = () => {
    if (person.signal.aborted) return
    if (isBuilt()) fieldsLeft = restoreFormText(fieldsLeft)
    placesLeft = placesLeft.filter((place) => !scrollTo(place))
    const isDone = fieldsLeft.length === 0 && placesLeft.length === 0
    // Not a timer: those stand still in a page without scripts of its own.
    if (isDone || performance.now() > endsAt) person.abort()
    else requestAnimationFrame(restore)
  }
  restore()
})

/** The page's own scripts have set up its fields: what they find there before, many of them throw away. */
function isBuilt(): boolean {
  const [load] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  return document.readyState === 'complete' || (load?.domContentLoadedEventEnd ?? 0) > 0
}

function scrollTo({ path, x, y }: ScrollPlace): boolean {
  const element = document.querySelector(path)
  if (!element) return false
  const { scrollHeight, clientHeight, scrollWidth, clientWidth } = element
  if (scrollHeight - clientHeight < Math.floor(y) || scrollWidth - clientWidth < Math.floor(x)) return false
  element.scrollTo({ left: x, top: y, behavior: 'instant' })
  return true
}
