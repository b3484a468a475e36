import { report, world } from '../world.ts'

/** Our bars take less than any keyboard, and come and go while somebody reads. */
const lowestKeyboard = 120
/** Some keyboards come up in steps. */
const stepMs = 100

let height = innerHeight
let waiting: ReturnType<typeof setTimeout> | undefined

/** The keyboard on the screen makes the window lower, and would lie over what it types into. */
export function noteHeight(): void {
  if (window.top !== window) return
  clearTimeout(waiting)
  waiting = setTimeout(reportLowered, stepMs)
}

function reportLowered(): void {
  const before = height
  height = innerHeight
  const { activeElement, body } = document
  if (before - height < lowestKeyboard || !activeElement || activeElement === body) return
  // Whoever has scrolled on from a field reads something else.
  const { top, bottom } = activeElement.getBoundingClientRect()
  if (top < before && bottom > 0) report('lowered', null)
}

/** Every frame is asked, as only the one with the keyboard knows its field. */
world.answer('showField', () => {
  const field = document.hasFocus() && focusedElement()
  if (!(field instanceof HTMLElement)) return
  if (field.isContentEditable) showWhole(lineOf(getSelection()?.focusNode) ?? field)
  else if (field.matches('input, textarea, select')) showWhole(field)
})

/** In a shadow root too. */
export function focusedElement(): Element | null {
  let { activeElement } = document
  while (activeElement?.shadowRoot?.activeElement) ({ activeElement } = activeElement.shadowRoot)
  return activeElement
}

/** An editor can be as long as its page. */
function lineOf(node: Node | null | undefined): Element | null | undefined {
  return node instanceof Element ? node : node?.parentElement
}

/** Also where frames and boxes around it cut it off, of which its own place says nothing. */
function showWhole(element: Element): void {
  const watch = new IntersectionObserver(([seen]) => {
    watch.disconnect()
    if (seen && (seen.intersectionRatio < 0.98 || isBelowBar(element)))
      element.scrollIntoView({ block: 'center', behavior: 'instant' })
  })
  watch.observe(element)
}

/** The engine brings a field only just into sight, where bars that the page keeps at its edges lie over it. */
function isBelowBar(element: Element): boolean {
  const { left, width, top, bottom } = element.getBoundingClientRect()
  return [top + 1, bottom - 1].some((y) => {
    let over = document.elementFromPoint(left + width / 2, y)
    while (over && !over.contains(element)) {
      if (/fixed|sticky/.test(getComputedStyle(over).position)) return true
      over = over.parentElement
    }
    return false
  })
}
