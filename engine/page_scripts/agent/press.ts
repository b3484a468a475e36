import type { StepOutcome } from '../../../protocol/agent_page_words.ts'
import { isFinalLabel } from '../../../protocol/final_words.ts'
import { asAgent } from '../agent_acts.ts'
import { isDisabled, nameOf } from './describe.ts'
import { elementAt } from './drawn_tree.ts'
import { enterWithMouse, pressMouse, releaseMouse, sendMouse } from './events.ts'
import { frameIdOf } from './frames.ts'
import { Stopped } from './outcomes.ts'
import { type Place, placeOf } from './place.ts'
import { usableAround } from './usable.ts'

export function press(element: Element, isLast = false): void {
  checkPress(element, isLast)
  pressPlace(element, placeOf(element))
}

/** A point of a picture, for what has no parts that could be named. */
export function pressAt(
  { x, y }: { readonly x: number; readonly y: number },
  isLast = false,
): StepOutcome | undefined {
  const receiver = elementAt(x, y)
  if (!receiver) throw Stopped.because('there is nothing at this point')
  const frameId = frameIdOf(receiver)
  if (frameId !== undefined) {
    const { left, top } = receiver.getBoundingClientRect()
    return { kind: 'inFrame', frameId, x: x - left - receiver.clientLeft, y: y - top - receiver.clientTop }
  }
  const element = usableAround(receiver) ?? receiver
  checkPress(element, isLast)
  pressPlace(element, { x, y, receiver }, true)
  return undefined
}

/** The last step is the person's. */
export function checkFinal(element: Element, isLast: boolean): void {
  const name = nameOf(element)
  if (isLast || isFinal(element, name)) throw Stopped.until({ kind: 'lastStep', label: name })
}

function checkPress(element: Element, isLast: boolean): void {
  if (isDisabled(element)) throw Stopped.because('it is disabled')
  checkFinal(element, isLast)
  if (element instanceof HTMLSelectElement)
    throw Stopped.because('it is a list: use choose with one of its entries')
  if (element instanceof HTMLInputElement && element.type === 'file')
    throw Stopped.until({ kind: 'takeOver', reason: 'realInput' })
}

function isFinal(element: Element, name: string): boolean {
  const isButton = !(element instanceof HTMLAnchorElement) || element.getAttribute('role') === 'button'
  return isFinalLabel(name, { isLink: !isButton && leadsElsewhere(element) })
}

function leadsElsewhere({ protocol, href }: HTMLAnchorElement): boolean {
  return /^https?:$/.test(protocol) && href.split('#')[0] !== location.href.split('#')[0]
}

function pressPlace(element: Element, place: Place, isPoint = false): void {
  const { receiver } = place
  enterWithMouse(receiver, place)
  pressMouse(receiver, place)
  releaseMouse(receiver, place)
  if (!receiver.isConnected && !element.isConnected) return
  const clicked = receiver.isConnected ? receiver : element
  // A drawing has to know where.
  if (isPoint || clicked.localName === 'canvas' || !(clicked instanceof HTMLElement))
    sendMouse(clicked, 'click', place, { detail: 1 })
  else pressElement(clicked)
}

/** As a key or a label does it. */
export function pressElement(element: Element): void {
  asAgent(() => {
    if (element instanceof HTMLElement) element.click()
  })
}
