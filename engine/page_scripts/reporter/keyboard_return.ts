import { report, world } from '../world.ts'
import { focusedElement } from './field_in_sight.ts'

interface Place {
  readonly element: Element
  /** Where text is edited in the document itself, the engine forgets it. A field keeps its own. */
  readonly selected?: readonly [Node, number, Node, number]
}

/** What had the keyboard in this frame. On its way back, the engine gives that to the main frame, and forgets this. */
let lostPlace: Place | undefined
/** Not by the engine alone, which brings the keyboard to the main frame first. */
let isUsed = false

export function noteKeyboardCome({ target }: Event): void {
  if (target === window) isUsed = false
  if (placeToType()) noteUsed()
}

export function reportKeyboardLost({ target }: Event): void {
  if (target !== window) return
  keepPlace()
  isUsed = false
  report('keyboardLost', null)
}

function keepPlace(): void {
  const element = placeToType()
  if (element) lostPlace = { element, ...selectedIn(element) }
}

/** The person has been led to another place in this frame, and gets the keyboard there. */
world.answer('goOnFromHere', () => {
  lostPlace = undefined
  keepPlace()
  noteUsed()
})

/** The person goes on here. */
export function noteActInFrame(): void {
  lostPlace = undefined
  // Buttons around an editor leave it the keyboard.
  if (hasKeyboard()) noteUsed()
}

function noteUsed(): void {
  if (!isUsed) report('keyboardUsed', null)
  isUsed = true
}

/** And no frame inside this one. */
function hasKeyboard(): boolean {
  return document.hasFocus() && !focusedElement()?.matches('iframe, frame')
}

world.answer('hasUnusedKeyboard', () => hasKeyboard() && !isUsed)

world.answer('takeKeyboardBack', () => {
  const { element = document.body, selected } = lostPlace?.element.isConnected ? lostPlace : {}
  if (element instanceof HTMLElement) element.focus({ preventScroll: true })
  if (!document.hasFocus()) window.focus()
  if (selected?.[0].isConnected && selected[2].isConnected)
    selectionAt(element)?.setBaseAndExtent(...selected)
})

function placeToType(): Element | undefined {
  const element = focusedElement()
  if (!element || element.matches('iframe, frame')) return undefined
  return element !== document.body || isEdited(element) ? element : undefined
}

function isEdited(element: Element): boolean {
  return document.designMode === 'on' || (element instanceof HTMLElement && element.isContentEditable)
}

function selectedIn(element: Element): Pick<Place, 'selected'> {
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = selectionAt(element) ?? {}
  if (!isEdited(element) || !anchorNode || !focusNode) return {}
  return { selected: [anchorNode, anchorOffset, focusNode, focusOffset] }
}

/** The document's own one doesn't look into a shadow root. */
function selectionAt(element: Element): Selection | null {
  const root = element.getRootNode() as Document & { getSelection?(): Selection | null }
  return root.getSelection?.() ?? getSelection()
}
