import { drawnChildren } from './drawn_tree.ts'

const possible =
  'a[href], area[href], button, input, select, textarea, summary, iframe, audio[controls], video[controls], [tabindex], [contenteditable]:not([contenteditable="false" i])'

/** Where the keyboard goes with Tab. */
export function moveFocus(from: Element, step: 1 | -1): void {
  const order = [...focusableIn(document.body)]
  // Positive places come first, whatever stands before them.
  const first = order
    .filter(({ tabIndex }) => tabIndex > 0)
    .sort((one, other) => one.tabIndex - other.tabIndex)
  const all = [...first, ...order.filter(({ tabIndex }) => tabIndex === 0)]
  const index = all.indexOf(from as HTMLElement)
  const next = index < 0 ? (step > 0 ? all[0] : all.at(-1)) : all[index + step]
  if (!next) return
  next.focus()
  if (next instanceof HTMLInputElement) next.select()
}

function* focusableIn(element: Element): Iterable<HTMLElement> {
  for (const child of drawnChildren(element)) {
    if (!(child instanceof HTMLElement) || child.inert) continue
    const isPossible =
      child.tabIndex >= 0 && child.matches(possible) && !child.matches(':disabled, input[type="hidden"]')
    if (isPossible && isTurnOf(child) && child.checkVisibility({ visibilityProperty: true })) yield child
    yield* focusableIn(child)
  }
}

/** Of radio buttons that belong together, only the chosen one has a turn. */
function isTurnOf(element: HTMLElement): boolean {
  if (!(element instanceof HTMLInputElement) || element.type !== 'radio' || element.checked) return true
  const { name, form } = element
  const group = [...(form ?? document).querySelectorAll<HTMLInputElement>('input[type="radio"]')]
  const ofName = group.filter((radio) => radio.name === name)
  return name === '' || (!ofName.some(({ checked }) => checked) && ofName[0] === element)
}
