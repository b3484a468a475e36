import { asAgent } from '../agent_acts.ts'

interface Point {
  readonly x: number
  readonly y: number
}

/** As the engine makes them for a mouse. Answers whether the page has left the event its usual effect. */
export function sendMouse(
  target: Element,
  type: string,
  { x, y }: Point,
  details: PointerEventInit = {},
): boolean {
  const isPointer = type.startsWith('pointer') || type === 'click'
  const bubbles = !/enter$|leave$/.test(type)
  const shared: PointerEventInit = {
    bubbles,
    cancelable: bubbles,
    composed: true,
    view: window,
    clientX: x,
    clientY: y,
    screenX: x + screenX,
    screenY: y + screenY,
    ...details,
  }
  const pointer = { pointerId: 1, pointerType: 'mouse', isPrimary: true, width: 1, height: 1 }
  const event = isPointer
    ? new PointerEvent(type, { ...shared, ...pointer, pressure: shared.buttons ? 0.5 : 0 })
    : new MouseEvent(type, shared)
  return asAgent(() => target.dispatchEvent(event))
}

export function enterWithMouse(target: Element, point: Point): void {
  for (const type of ['over', 'enter', 'move'])
    for (const kind of ['pointer', 'mouse']) sendMouse(target, kind + type, point)
}

/** What happens around a click of the mouse. Answers whether the page lets the target have the keyboard. */
export function pressMouse(target: Element, point: Point): void {
  const down = { button: 0, buttons: 1, detail: 1 }
  sendMouse(target, 'pointerdown', point, down)
  if (sendMouse(target, 'mousedown', point, down)) asAgent(() => focusFrom(target))
}

export function releaseMouse(target: Element, point: Point): void {
  const up = { button: 0, buttons: 0, detail: 1 }
  sendMouse(target, 'pointerup', point, up)
  sendMouse(target, 'mouseup', point, up)
}

const focusable =
  'a[href], area[href], button, input, select, textarea, summary, iframe, [tabindex], [contenteditable]:not([contenteditable="false" i])'

/** As a press does: the innermost element around it that can have the keyboard gets it. */
function focusFrom(target: Element): void {
  for (let each: Element | null = target; each; each = parentOf(each)) {
    if (!(each instanceof HTMLElement || each instanceof SVGElement)) continue
    if (!each.matches(focusable) || each.matches(':disabled')) continue
    each.focus({ preventScroll: true })
    return
  }
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}

function parentOf(element: Element): Element | null {
  const root = element.getRootNode()
  return element.assignedSlot ?? element.parentElement ?? (root instanceof ShadowRoot ? root.host : null)
}

/** Like `Enter`, `a` or `ArrowDown`. Answers whether the page has left the key its usual effect. */
export function sendKey(
  target: Element,
  type: 'keydown' | 'keypress' | 'keyup',
  key: string,
  held: Pick<KeyboardEventInit, 'ctrlKey' | 'shiftKey' | 'altKey' | 'metaKey'> = {},
): boolean {
  const keyCode = type === 'keypress' ? key.charCodeAt(0) : codeOf(key)[1]
  const details = { key, code: codeOf(key)[0], keyCode, which: keyCode, ...held }
  const event = new KeyboardEvent(type, {
    bubbles: true,
    cancelable: true,
    composed: true,
    view: window,
    ...details,
  })
  return asAgent(() => target.dispatchEvent(event))
}

const codes: Readonly<Record<string, readonly [code: string, keyCode: number]>> = {
  Backspace: ['Backspace', 8],
  Tab: ['Tab', 9],
  Enter: ['Enter', 13],
  Escape: ['Escape', 27],
  ' ': ['Space', 32],
  PageUp: ['PageUp', 33],
  PageDown: ['PageDown', 34],
  End: ['End', 35],
  Home: ['Home', 36],
  ArrowLeft: ['ArrowLeft', 37],
  ArrowUp: ['ArrowUp', 38],
  ArrowRight: ['ArrowRight', 39],
  ArrowDown: ['ArrowDown', 40],
  Delete: ['Delete', 46],
}

function codeOf(key: string): readonly [code: string, keyCode: number] {
  if (/^F\d+$/.test(key)) return [key, 111 + Number(key.slice(1))]
  if (/^\d$/.test(key)) return [`Digit${key}`, 48 + Number(key)]
  if (/^[a-z]$/i.test(key)) return [`Key${key.toUpperCase()}`, key.toUpperCase().charCodeAt(0)]
  return codes[key] ?? ['', 0]
}
