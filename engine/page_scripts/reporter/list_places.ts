import { tellForPerson } from '../listen.ts'
import { world } from '../world.ts'
import { calendarFields, followList } from './open_list.ts'

/**
 * The engine opens the lists and calendars of fields where these would be if their page were drawn at its own size. One that is
 * shrunk to fit a phone, or enlarged, had them far from their field, often off the screen.
 */
interface SeenPlace {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  readonly scale: number
}

/** How much larger or smaller our window draws the page. */
let drawnScale = 1
world.answer('drawnScale', (scale) => {
  drawnScale = scale as number
})

/** In the window's pixels, from the page's corner; none where the engine is right. */
function seenPlaceOf(field: Element): SeenPlace | undefined {
  const { scale: pinched, offsetLeft, offsetTop } = visualViewport as VisualViewport
  const scale = pinched * drawnScale
  if (scale === 1 && offsetLeft === 0 && offsetTop === 0) return undefined
  const box = field.getBoundingClientRect()
  const [width, height] = [box.width * scale, box.height * scale]
  // The engine knows no place outside the page's own size, which one that is drawn larger has.
  const x = Math.min((box.left - offsetLeft) * scale, innerWidth - 1)
  const y = Math.min((box.top - offsetTop) * scale, innerHeight - height)
  return { x, y, width, height, scale }
}

/** The engine looks for the field only once, and before anybody sees it elsewhere. */
export function placeCalendar(event: Event): void {
  const [field] = event.composedPath()
  if (!(field instanceof HTMLInputElement) || !field.matches(calendarFields)) return
  if (event instanceof KeyboardEvent && !opensList(event)) return
  if (seenPlaceOf(field)) afterPage(event, () => moveForMoment(field))
}

let moved: Animation | undefined

function moveForMoment(field: HTMLElement): void {
  // One press of a key can be two events.
  moved?.cancel()
  const place = seenPlaceOf(field)
  if (!place) return
  const { left, top } = field.getBoundingClientRect()
  const transform = `translate(${place.x - left}px, ${place.y - top}px) scale(${place.scale})`
  const there = { transform, transformOrigin: '0 0' }
  // Unlike a style, it is no change that a page could watch.
  const animation = field.animate([there, there], 1000)
  moved = animation
  // The engine goes by what has been laid out.
  field.getBoundingClientRect()
  for (const soon of [setTimeout, requestAnimationFrame]) soon(() => animation.cancel())
}

/**
 * Once the page has had its say about an event, also where it keeps that from those further out. Then the engine does what it
 * does by itself, unless somebody has prevented that.
 */
function afterPage(event: Event, act: () => void): void {
  const hear = (heard: Event) => {
    const isLast = heard.currentTarget === window || heard.cancelBubble
    if (heard === event && isLast && !event.defaultPrevented) act()
  }
  for (const place of event.composedPath()) place.addEventListener(event.type, hear, { once: true })
}

const isOnMac = navigator.platform.startsWith('Mac')

function opensList({ key, altKey }: KeyboardEvent): boolean {
  const isArrow = key === 'ArrowDown' || key === 'ArrowUp'
  return key === ' ' || (isOnMac ? isArrow : key === 'Enter' || key === 'F4' || (altKey && isArrow))
}

const standInLook = `
  :host {
    all: initial !important;
    position: fixed !important;
    inset: 0 auto auto 0 !important;
    opacity: 0 !important;
    pointer-events: none !important;
  }
  select { position: fixed; box-sizing: border-box; margin: 0; }
`
const looksOfList = ['font', 'color', 'background-color', 'color-scheme', 'direction', 'text-transform']
const looksOfRow = ['display', 'font', 'color', 'background-color']

/** An unseen field at the right place, whose list is open for another's. */
let standIn: { readonly host: HTMLElement; readonly field: HTMLSelectElement } | undefined
let isOpenAtPress = false

export function noteListAtPress(event: Event): void {
  isOpenAtPress = standIn !== undefined && standIn.field === event.composedPath()[0]
}

/** The engine keeps a list below its field, wherever that goes: it would leave a place given for a moment. */
export function openListInPlace(event: MouseEvent | KeyboardEvent): void {
  const [field] = event.composedPath()
  if (!(field instanceof HTMLSelectElement) || field.multiple || field.size > 1) return
  if (event instanceof KeyboardEvent ? !opensList(event) : event.button !== 0) return
  // Those that are drawn by their page have their lists in it.
  if (field.matches(':disabled') || getComputedStyle(field).appearance === 'base-select') return
  if (!seenPlaceOf(field)) return
  afterPage(event, () => {
    event.preventDefault()
    field.focus({ preventScroll: true })
    // Pressed once more, it only closes.
    if (event instanceof KeyboardEvent || !isOpenAtPress) openStandIn(field)
  })
}

function openStandIn(field: HTMLSelectElement): void {
  const place = seenPlaceOf(field)
  if (!place) return
  const host = document.createElement('div')
  const root = host.attachShadow({ mode: 'closed' })
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(standInLook)
  root.adoptedStyleSheets = [sheet]
  const list = document.createElement('select')
  copyLooks(field, list, looksOfList)
  for (const side of ['width', 'height'] as const) list.style[side] = `${place[side]}px`
  const put = (x: number, y: number) => {
    list.style.left = `${x}px`
    list.style.top = `${y}px`
  }
  root.append(list)
  host.popover = 'manual'
  // Beside an open dialog nothing can be opened.
  ;(field.closest('dialog') ?? document.documentElement).append(host)
  host.showPopover()

  let options: readonly HTMLOptionElement[] = []
  const fill = () => {
    options = [...field.options]
    list.replaceChildren(...[...field.children].map((child) => child.cloneNode(true)))
    const copies = list.querySelectorAll<HTMLElement>('*')
    for (const [at, row] of field.querySelectorAll('*').entries())
      copyLooks(row, copies[at] as HTMLElement, looksOfRow)
    list.selectedIndex = field.selectedIndex
  }
  fill()
  // Some pages fetch the rows only now.
  const changes = new MutationObserver(fill)
  const ofRows = ['disabled', 'hidden', 'label']
  changes.observe(field, { childList: true, subtree: true, characterData: true, attributeFilter: ofRows })
  list.addEventListener('change', () => choose(field, options[list.selectedIndex]))
  standIn?.host.remove()
  standIn = { host, field }
  followList(list, () => {
    changes.disconnect()
    host.remove()
    if (standIn?.host === host) standIn = undefined
  })
  // The engine opens no list of a field that is out of sight, but lets it follow there.
  const { offsetLeft, offsetTop, width, height } = visualViewport as VisualViewport
  const within = (at: number, from: number, size: number) => Math.max(from, Math.min(at, from + size - 2))
  put(within(place.x, offsetLeft, width), within(place.y, offsetTop, height))
  list.showPicker()
  put(place.x, place.y)
}

function copyLooks(from: Element, to: HTMLElement, names: readonly string[]): void {
  const looks = getComputedStyle(from)
  for (const name of names) to.style.setProperty(name, looks.getPropertyValue(name))
}

function choose(field: HTMLSelectElement, option: HTMLOptionElement | undefined): void {
  if (!option?.isConnected) return
  option.selected = true
  tellForPerson(field, new Event('input', { bubbles: true, composed: true }))
  tellForPerson(field, new Event('change', { bubbles: true }))
}

/** To the page, the stand-in is no part of it. */
export function keepStandInApart(event: Event): void {
  if (standIn && event.target === standIn.host) event.stopImmediatePropagation()
}
