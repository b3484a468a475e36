const look = `
  :host { all: initial !important; position: fixed !important; }
  div {
    overflow: auto;
    overscroll-behavior: contain;
    box-sizing: border-box;
    max-height: 300px;
    padding: 4px;
    border: 1px solid color-mix(in srgb, CanvasText 20%, Canvas);
    border-radius: 8px;
    background: Canvas;
    color: CanvasText;
    font: 14px/20px system-ui, sans-serif;
    cursor: default;
    user-select: none;
  }
  p {
    display: flex;
    gap: 16px;
    justify-content: space-between;
    margin: 0;
    padding: 4px 8px;
    border-radius: 5px;
    white-space: pre;
  }
  p:hover, p.chosen { background: color-mix(in srgb, CanvasText 12%, Canvas); }
  span { color: color-mix(in srgb, CanvasText 65%, Canvas); }
`
const textTypes = new Set(['text', 'search', 'email', 'url', 'tel', 'number'])
const mostRows = 500
/** At the end of the field, where the engine draws that there are suggestions. */
const signWidth = 24

interface SuggestionList {
  readonly field: HTMLInputElement
  readonly host: HTMLElement
  readonly root: ShadowRoot
  readonly rows: readonly HTMLElement[]
  chosen: number
}

let list: SuggestionList | undefined
let changes: MutationObserver | undefined
let isPicking = false
/** The first press into a field only begins to write there. */
let hadKeyboard = false

/** What a page suggests for a text field (`datalist`), the engine shows only in tabs of its own. */
export function suggestForText(event: Event): void {
  const field = fieldOf(event)
  if (isPicking || !field?.list) return
  const show = () => open(field, field.value)
  show()
  // Many pages ask their server for each letter.
  changes?.disconnect()
  changes = new MutationObserver(show)
  changes.observe(field.list, { childList: true, subtree: true, attributes: true })
}

export function pressSuggestions(event: MouseEvent): void {
  if (list && event.target === list.host) {
    // To the page, the list is no part of it.
    event.preventDefault()
    event.stopImmediatePropagation()
    const row = list.root.elementFromPoint(event.clientX, event.clientY)?.closest('p')
    if (row && event.type === 'click') pick(list.rows.indexOf(row))
    return
  }
  const field = fieldOf(event)
  if (event.type === 'pointerdown') {
    hadKeyboard = field?.matches(':focus') ?? false
    if (field !== list?.field) end()
  } else if (event.type === 'click' && field) {
    const { left, right } = field.getBoundingClientRect()
    const fromEnd = getComputedStyle(field).direction === 'rtl' ? event.clientX - left : right - event.clientX
    if (list) end()
    else if (hadKeyboard || fromEnd < signWidth) open(field)
  }
}

export function moveInSuggestions(event: KeyboardEvent): void {
  const { key, isComposing, ctrlKey, altKey, metaKey } = event
  if (isComposing || ctrlKey || altKey || metaKey) return
  const step = { ArrowDown: 1, ArrowUp: -1 }[key]
  if (!list) {
    const field = key === 'ArrowDown' && fieldOf(event)
    if (!field || !open(field, field.value)) return
  } else if (step) choose(list, Math.max(list.chosen + step, -1))
  else if (key === 'Escape') end()
  else if (key === 'Enter' && list.chosen >= 0) pick(list.chosen)
  else {
    if (key === 'Tab' && list.chosen >= 0) pick(list.chosen)
    else if (key === 'Tab' || key === 'Enter') end()
    return
  }
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** The field is no longer there, or somewhere else. */
export function leaveSuggestions({ target, type }: Event): void {
  // Long texts scroll inside it.
  if (target !== list?.host && (type !== 'scroll' || target !== list?.field)) end()
}

function fieldOf(event: Event): HTMLInputElement | undefined {
  const [target] = event.composedPath()
  const isSuggesting = target instanceof HTMLInputElement && target.list && textTypes.has(target.type)
  return isSuggesting && !target.readOnly && !target.disabled ? target : undefined
}

/** Answers whether there is anything to show. */
function open(field: HTMLInputElement, typed = ''): boolean {
  close()
  const wanted = typed.toLowerCase()
  const options = [...(field.list?.options ?? [])]
    .filter(({ value, label, disabled }) => {
      const isWanted = value.toLowerCase().includes(wanted) || label.toLowerCase().includes(wanted)
      return value !== '' && !disabled && isWanted
    })
    .slice(0, mostRows)
  if (options.length === 0 || (options.length === 1 && options[0]?.value === typed)) return false
  const host = document.createElement('div')
  const root = host.attachShadow({ mode: 'closed' })
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(look)
  root.adoptedStyleSheets = [sheet]
  const rows = options.map(({ value, label }) => {
    const row = document.createElement('p')
    row.append(value)
    if (label !== value) row.appendChild(document.createElement('span')).append(label)
    row.dataset.value = value
    return row
  })
  const box = document.createElement('div')
  box.append(...rows)
  root.append(box)
  host.popover = 'manual'
  // Beside an open dialog nothing can be pressed.
  ;(field.closest('dialog') ?? document.documentElement).append(host)
  host.showPopover()
  const { left, top, bottom, width } = field.getBoundingClientRect()
  const height = box.offsetHeight
  const isBelow = bottom + height <= innerHeight || top < height
  const y = isBelow ? bottom + 2 : top - height - 2
  // Only from inside it stands above everything that the page says.
  sheet.insertRule(`:host { inset: ${y}px auto auto ${left}px !important }`, sheet.cssRules.length)
  box.style.minWidth = `${width}px`
  box.style.colorScheme = getComputedStyle(field).colorScheme
  list = { field, host, root, rows, chosen: -1 }
  return true
}

function close(): void {
  list?.host.remove()
  list = undefined
}

function end(): void {
  changes?.disconnect()
  close()
}

function choose(from: SuggestionList, at: number): void {
  const { rows } = from
  rows[from.chosen]?.classList.remove('chosen')
  from.chosen = (at + rows.length) % rows.length
  rows[from.chosen]?.classList.add('chosen')
  rows[from.chosen]?.scrollIntoView({ block: 'nearest' })
}

function pick(at: number): void {
  const value = list?.rows[at]?.dataset.value
  const field = list?.field
  end()
  if (value === undefined || !field) return
  isPicking = true
  field.select()
  // As if typed, so that it can be undone.
  document.execCommand('insertText', false, value)
  isPicking = false
  field.dispatchEvent(new Event('change', { bubbles: true }))
}
