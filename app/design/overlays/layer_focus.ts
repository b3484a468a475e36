import { type RefObject, useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { store } from '../../platform/store.ts'
import type { GlassModalStack } from './overlay_stack.ts'

const abandoned = new WeakSet<Element>()

/** What it was focused for is over: no layer that closes gives the focus back to it. */
export function abandonFocus(element: Element): void {
  abandoned.add(element)
}

let isFocusTaken = false

/**
 * Runs what closes the layers over a screen, for something that takes the keyboard right afterwards. A page that got it
 * back for a moment would have it in the end: the engine is late to bring it there.
 */
export function closeWithoutGivingBack<Result>(close: () => Result): Result {
  isFocusTaken = true
  try {
    return flushSync(close)
  } finally {
    isFocusTaken = false
  }
}

/** Where the focus was in each layer when another one covered it. */
export class FocusMemory {
  readonly #remembered = new WeakMap<object, Element>()

  /** Asks the document before the new layer is drawn: its first field may take the focus while it is. */
  follow(stack: GlassModalStack): () => void {
    let top = topLayer(stack)
    return store.sub(stack.entriesProvider, () => {
      const next = topLayer(stack)
      if (next === top) return
      // One overlay in place of another: the layer below has yet to get back what it is remembered for.
      const element = document.activeElement
      if (element && !this.#remembered.has(top)) {
        this.#remembered.set(top, element)
        abandoned.delete(element)
      }
      top = next
    })
  }

  /** False when there is nothing to go back to. What has just opened in the box and taken the focus keeps it. */
  giveBack(layer: object, box: HTMLElement | null): boolean {
    const element = this.#remembered.get(layer)
    this.#remembered.delete(layer)
    if (isFocusTaken) return false
    if (box?.contains(document.activeElement)) return true
    if (!(element instanceof HTMLElement) || element === document.body || abandoned.has(element)) return false
    element.focus({ preventScroll: true })
    return document.activeElement === element
  }
}

function topLayer(stack: GlassModalStack): object {
  return stack.entries.findLast(({ closing }) => !closing)?.content ?? stack
}

export function useFocusMemory(stack: GlassModalStack): FocusMemory {
  const [memory] = useState(() => new FocusMemory())
  useLayoutEffect(() => memory.follow(stack), [memory, stack])
  return memory
}

/** Moves the focus into the layer once it is the top one: to where it was, or to its start. */
export function useFocusInTopLayer(
  element: RefObject<HTMLElement | null>,
  { memory, layer, isTop }: { memory: FocusMemory; layer: object; isTop: boolean },
): void {
  useLayoutEffect(() => {
    const box = element.current
    if (isTop && box) nameByHeading(box)
    if (!isTop || memory.giveBack(layer, box) || !box) return
    startOf(box).focus({ preventScroll: true })
  }, [element, memory, layer, isTop])
  useLayoutEffect(() => {
    if (isTop && element.current) return keepKeyboardIn(element.current)
  }, [element, isTop])
}

/** A screen reader says where the focus has come to. Sheets, alerts and menus name themselves. */
function nameByHeading(box: HTMLElement): void {
  const heading = box.querySelector('h1, h2')
  if (!heading || box.querySelector('[role$="dialog"], [role="menu"]')) return
  box.role = 'dialog'
  box.ariaLabelledByElements = [heading]
}

function startOf(box: HTMLElement): HTMLElement {
  // One selector for both would find the panel around the field.
  const wanted = box.querySelector<HTMLElement>('[data-autofocus]')
  const start = wanted ?? box.querySelector<HTMLElement>('[role="dialog"]') ?? box
  // A panel is no control: only this brings the focus there.
  if (start.role === 'dialog') start.tabIndex = -1
  return start
}

/** The engine may still bring the keyboard to a page that was pressed right before the layer came to lie over it. */
function keepKeyboardIn(box: HTMLElement): () => void {
  let latest: HTMLElement | undefined
  const note = ({ target }: FocusEvent) => {
    if (target instanceof HTMLElement) latest = target
  }
  const takeBack = () => {
    const taker = document.activeElement
    if (!(taker instanceof HTMLElement) || !taker.closest('[inert]') || box.closest('[inert]')) return
    taker.blur()
    const target = latest?.isConnected ? latest : startOf(box)
    target.focus({ preventScroll: true })
  }
  const look = () => requestAnimationFrame(takeBack)
  box.addEventListener('focusin', note)
  addEventListener('blur', look)
  return () => {
    box.removeEventListener('focusin', note)
    removeEventListener('blur', look)
  }
}
