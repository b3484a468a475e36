import { tellForPerson } from '../listen.ts'
import { world } from '../world.ts'
import { calendarFields } from './open_list.ts'
import { currentSight, latestSight, type Sight } from './sight.ts'
import {
  type EndOfList,
  fillList,
  type ListOfField,
  type ListRow,
  type Looks,
  openList,
  type SeenPlace,
} from './stand_in_list.ts'

/** In the window's pixels, from the corner of the page or frame. */
function seenPlaceOf(
  field: Element,
  { scale, offsetLeft, offsetTop, left, top, ...sight }: Sight,
): SeenPlace {
  const box = field.getBoundingClientRect()
  const [width, height] = [box.width * scale, box.height * scale]
  // The engine knows no place outside the page's own size, which one that is drawn larger has.
  const x = Math.min((left + box.left - offsetLeft) * scale, sight.width - 1) - left
  const y = Math.min((top + box.top - offsetTop) * scale, sight.height - height) - top
  return { x, y, width, height, scale }
}

function isEngineRight({ scale, offsetLeft, offsetTop }: Sight): boolean {
  return scale === 1 && offsetLeft === 0 && offsetTop === 0
}

/** The engine looks for the field only once, and before anybody sees it elsewhere. */
export function placeCalendar(event: Event): void {
  const [field] = event.composedPath()
  if (!(field instanceof HTMLInputElement) || !field.matches(calendarFields)) return
  if (event instanceof KeyboardEvent && !opensList(event)) return
  const sight = currentSight()
  if (sight && !isEngineRight(sight)) afterPage(event, () => moveForMoment(field, sight))
}

let moved: Animation | undefined

function moveForMoment(field: HTMLElement, sight: Sight): void {
  // One press of a key can be two events.
  moved?.cancel()
  const place = seenPlaceOf(field, sight)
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

const looksOfList = ['font', 'color', 'background-color', 'color-scheme', 'direction', 'text-transform']
const looksOfRow = ['display', 'font', 'color', 'background-color']

let fieldWithList: HTMLSelectElement | undefined
let isOpenAtPress = false

export function noteListAtPress(event: Event): void {
  isOpenAtPress = fieldWithList !== undefined && fieldWithList === event.composedPath()[0]
}

/** The engine keeps a list below its field, wherever that goes: it would leave a place given for a moment. */
export function openListInPlace(event: MouseEvent | KeyboardEvent): void {
  const [field] = event.composedPath()
  if (!(field instanceof HTMLSelectElement) || field.multiple || field.size > 1) return
  if (event instanceof KeyboardEvent ? !opensList(event) : event.button !== 0) return
  // Those that are drawn by their page have their lists in it.
  if (field.matches(':disabled') || getComputedStyle(field).appearance === 'base-select') return
  const sight = currentSight()
  // In a frame that has just been touched for the first time, nobody knows yet.
  if (sight ? isEngineRight(sight) : window === top) return
  afterPage(event, () => {
    event.preventDefault()
    field.focus({ preventScroll: true })
    // Pressed once more, it only closes.
    if (event instanceof KeyboardEvent || !isOpenAtPress) void openListOf(field)
  })
}

/** The page around has the keyboard while a list of a frame is open; to the frame's own scripts, the field keeps it. */
export function hideLentKeyboard(event: Event): void {
  const isOfField = event.target === fieldWithList || event.target === window
  if (fieldWithList && window !== top && isOfField) event.stopImmediatePropagation()
}

async function openListOf(field: HTMLSelectElement): Promise<void> {
  const sight = window === top ? currentSight() : await latestSight()
  if (!sight) return
  fieldWithList = field
  let options = [...field.options]
  // Some pages fetch the rows only now.
  const changes = new MutationObserver(() => {
    const changed = describeList(field, sight)
    options = [...field.options]
    if (window === top) fillList(changed)
    else world.send('fillListOfFrame', changed)
  })
  const ofRows = ['disabled', 'hidden', 'label']
  changes.observe(field, { childList: true, subtree: true, characterData: true, attributeFilter: ofRows })
  // The engine cuts a list off where its frame ends, and opens none for a script in a frame of another site.
  const list = describeList(field, sight)
  const choosing =
    window === top ? openList(list, field.closest('dialog')) : world.ask('openListOfFrame', list)
  const end = (await choosing.catch(() => undefined)) as EndOfList | undefined
  changes.disconnect()
  if (window !== top && end?.isKeyboardFree) field.focus({ preventScroll: true })
  if (fieldWithList === field) fieldWithList = undefined
  if (end?.chosen !== undefined) choose(field, options[end.chosen])
}

function describeList(field: HTMLSelectElement, sight: Sight): ListOfField {
  const place = seenPlaceOf(field, sight)
  return {
    place: { ...place, x: place.x + sight.left, y: place.y + sight.top },
    looks: looksOf(field, looksOfList),
    rows: rowsIn(field),
    chosen: field.selectedIndex,
  }
}

function rowsIn(holder: Element): ListRow[] {
  return [...holder.children].flatMap((row) => {
    const kind = row.localName
    if (kind !== 'option' && kind !== 'optgroup' && kind !== 'hr') return rowsIn(row)
    const { label = '', disabled: isDisabled = false } = row as Partial<HTMLOptionElement>
    return { kind, label, isDisabled, looks: looksOf(row, looksOfRow), rows: rowsIn(row) }
  })
}

function looksOf(element: Element, names: readonly string[]): Looks {
  const looks = getComputedStyle(element)
  return Object.fromEntries(names.map((name) => [name, looks.getPropertyValue(name)]))
}

function choose(field: HTMLSelectElement, option: HTMLOptionElement | undefined): void {
  if (!option?.isConnected) return
  option.selected = true
  tellForPerson(field, new Event('input', { bubbles: true, composed: true }))
  tellForPerson(field, new Event('change', { bubbles: true }))
}
