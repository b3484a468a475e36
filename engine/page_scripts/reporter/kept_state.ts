import { longest } from '../../../protocol/page_lengths.ts'
import type { DocumentState, ScrollPlace } from '../../../protocol/page_reports.ts'
import { report, world } from '../world.ts'
import { noteRefilled, readFormText, restoreFormText } from './form_text.ts'

/** How long a page may build itself up until it stays as it is. */
const restoringMs = 15_000

const scrolled = new Set<Element>()
/** What the window knows to have changed: nothing, something, or what was typed. */
let told: 'nothing' | 'something' | 'typing' = 'nothing'

export function noteScrolled({ target }: Event): void {
  const element = target === document ? document.scrollingElement : target
  if (element instanceof Element) scrolled.add(element)
  if (told !== 'nothing') return
  told = 'something'
  report('stateChanged', false)
}

/** One word is enough until the window asks. */
export function noteTyped(): void {
  if (told === 'typing') return
  told = 'typing'
  report('stateChanged', true)
}

export function notePageShown({ target }: Event): void {
  if (target === document && noteRefilled()) noteTyped()
}

/** What is still to be restored counts as if it were there. */
let restoring: DocumentState = { scrollPlaces: [], fields: [] }

world.answer('documentState', (): DocumentState => {
  told = 'nothing'
  const stillComing = restoring.scrollPlaces.map(({ path }) => path)
  const places = readScrollPlaces().filter(({ path }) => !stillComing.includes(path))
  return {
    scrollPlaces: [...places, ...restoring.scrollPlaces],
    fields: [...readFormText(), ...restoring.fields],
  }
})

function readScrollPlaces(): ScrollPlace[] {
  const places: ScrollPlace[] = []
  for (const element of scrolled) {
    const { scrollLeft: x, scrollTop: y } = element
    if (!element.isConnected || (x === 0 && y === 0)) scrolled.delete(element)
    else places.push({ path: pathOf(element), x, y })
  }
  return places.filter(({ path }) => path.length <= longest.text).slice(0, longest.list)
}

function pathOf(element: Element): string {
  const id = element.getAttribute('id')
  if (id && id.length <= longest.name) return `#${CSS.escape(id)}`
  const parent = element.parentElement
  return parent ? `${pathOf(parent)}>:nth-child(${[...parent.children].indexOf(element) + 1})` : ':root'
}

/** What isn't there yet is waited for. A person who goes on by themselves chooses the place, and still wants the text. */
world.answer('restoreDocumentState', (state) => {
  restoring = state as DocumentState
  const endsAt = performance.now() + restoringMs
  const end = new AbortController()
  const stayHere = ({ isTrusted }: Event) => {
    if (isTrusted) restoring = { ...restoring, scrollPlaces: [] }
  }
  for (const type of ['pointerdown', 'wheel', 'keydown']) {
    addEventListener(type, stayHere, { capture: true, passive: true, signal: end.signal })
  }
  const restore = () => {
    restoring = {
      scrollPlaces: restoring.scrollPlaces.filter((place) => !scrollTo(place)),
      fields: isBuilt() ? restoreFormText(restoring.fields) : restoring.fields,
    }
    const isDone = restoring.fields.length === 0 && restoring.scrollPlaces.length === 0
    // Not a timer: those stand still in a page without scripts of its own.
    if (!isDone && performance.now() < endsAt) return requestAnimationFrame(restore)
    restoring = { scrollPlaces: [], fields: [] }
    return end.abort()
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
