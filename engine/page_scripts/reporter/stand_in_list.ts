import { world } from '../world.ts'
import { followList } from './open_list.ts'

/**
 * The engine opens the lists and calendars of fields where these would be if their page were drawn at its own size. One that is
 * shrunk to fit a phone, or enlarged, had them far from their field, often off the screen.
 */
export interface SeenPlace {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
  readonly scale: number
}

export type Looks = Readonly<Record<string, string>>

export interface ListRow {
  readonly kind: 'option' | 'optgroup' | 'hr'
  readonly label: string
  readonly isDisabled: boolean
  readonly looks: Looks
  readonly rows: readonly ListRow[]
}

/** What the list of a field shows, wherever in the page the field is. */
export interface ListOfField {
  /** From the page's corner. */
  readonly place: SeenPlace
  readonly looks: Looks
  readonly rows: readonly ListRow[]
  readonly chosen: number
}

export interface EndOfList {
  /** Which of its options. */
  readonly chosen?: number | undefined
  /** The person has not gone on elsewhere in the page. */
  readonly isKeyboardFree: boolean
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

/** An unseen field at the right place, whose list is open for another's. */
let standIn: { readonly host: HTMLElement; readonly list: HTMLSelectElement } | undefined

export function openList(
  wanted: ListOfField,
  dialog: HTMLElement | null | undefined,
  isOfFrame = false,
): Promise<EndOfList> {
  const { place, looks } = wanted
  const host = document.createElement('div')
  const root = host.attachShadow({ mode: 'closed' })
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(standInLook)
  root.adoptedStyleSheets = [sheet]
  const list = document.createElement('select')
  show(list, looks)
  for (const side of ['width', 'height'] as const) list.style[side] = `${place[side]}px`
  const put = (x: number, y: number) => {
    list.style.left = `${x}px`
    list.style.top = `${y}px`
  }
  root.append(list)
  host.popover = 'manual'
  // Beside an open dialog nothing can be opened.
  ;(dialog ?? document.documentElement).append(host)
  host.showPopover()

  standIn?.host.remove()
  standIn = { host, list }
  fillList(wanted)
  const choosing = new Promise<EndOfList>((resolve) => {
    let chosen: number | undefined
    list.addEventListener('change', () => {
      chosen = list.selectedIndex
    })
    followList(list, () => {
      const { activeElement, body } = document
      const isKeyboardFree = !activeElement || activeElement === body || activeElement === host
      host.remove()
      if (standIn?.host === host) standIn = undefined
      resolve({ chosen, isKeyboardFree })
    })
  })
  // The engine opens no list of a field that is out of sight, but lets it follow there.
  const { offsetLeft, offsetTop, width, height } = visualViewport as VisualViewport
  const within = (at: number, from: number, size: number) => Math.max(from, Math.min(at, from + size - 2))
  put(within(place.x, offsetLeft, width), within(place.y, offsetTop, height))
  // Else the engine closes it at once.
  if (isOfFrame) list.focus({ preventScroll: true })
  list.showPicker()
  put(place.x, place.y)
  return choosing
}

export function fillList({ rows, chosen }: ListOfField): void {
  if (!standIn) return
  standIn.list.replaceChildren(...rows.map(drawRow))
  standIn.list.selectedIndex = chosen
}

function drawRow({ kind, label, isDisabled, looks, rows }: ListRow): HTMLElement {
  const row = document.createElement(kind)
  if (kind !== 'hr') Object.assign(row, { label, disabled: isDisabled })
  show(row, looks)
  row.append(...rows.map(drawRow))
  return row
}

function show(element: HTMLElement, looks: Looks): void {
  for (const [name, value] of Object.entries(looks)) element.style.setProperty(name, value)
}

world.answer('openListOfFrame', (list) =>
  openList(list as ListOfField, [...document.querySelectorAll<HTMLElement>('dialog:modal')].at(-1), true),
)
world.answer('fillListOfFrame', (list) => fillList(list as ListOfField))

/** To the page, the stand-in is no part of it. */
export function keepStandInApart(event: Event): void {
  if (standIn && event.target === standIn.host) event.stopImmediatePropagation()
}
