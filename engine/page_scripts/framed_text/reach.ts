import { type Box, canBeSeen, commonPart } from '../find_in_page/box.ts'
import { drawnParentOf } from '../find_in_page/drawn_parent.ts'
import { clippingParentOf } from '../find_in_page/sight.ts'

const nowhere: Box = { left: 0, top: 0, right: 0, bottom: 0 }

/** What a person can come to in a page as it is laid out now, be it by scrolling. */
export class Reach {
  readonly #page = pageBox()
  readonly #windows = new Map<Element, Box>()
  readonly #shown = new Map<Element, boolean>()

  hasText(text: Text): boolean {
    const parent = drawnParentOf(text)
    if (!parent || !this.#isShown(parent)) return false
    const range = document.createRange()
    range.selectNodeContents(text)
    return canBeSeen(commonPart(range.getBoundingClientRect(), this.#windowOf(parent)))
  }

  /** A frame or picture, of that size at least. */
  has(element: Element, { width, height } = { width: 2, height: 2 }): boolean {
    if (!this.#isShown(element)) return false
    const around = this.#windowOf(clippingParentOf(element, getComputedStyle(element)))
    const { left, top, right, bottom } = commonPart(element.getBoundingClientRect(), around)
    return right - left >= width && bottom - top >= height
  }

  #isShown(element: Element): boolean {
    const known = this.#shown.get(element)
    if (known !== undefined) return known
    const parent = drawnParentOf(element)
    // Such an element has no box of its own, but what it holds has.
    const isShown =
      parent && getComputedStyle(element).display === 'contents'
        ? this.#isShown(parent)
        : element.checkVisibility({ opacityProperty: true, visibilityProperty: true })
    this.#shown.set(element, isShown)
    return isShown
  }

  /** Where what the element holds can come into sight. */
  #windowOf(element: Element | null): Box {
    if (!element || element === document.body || element === document.documentElement) return this.#page
    const known = this.#windows.get(element)
    if (known) return known
    const style = getComputedStyle(element)
    const window = cutBy(element, style, this.#windowOf(clippingParentOf(element, style)))
    this.#windows.set(element, window)
    return window
  }
}

function cutBy(element: Element, { display, overflowX, overflowY }: CSSStyleDeclaration, around: Box): Box {
  const isOpen = overflowX === 'visible' && overflowY === 'visible'
  if (isOpen || display === 'inline' || display === 'contents') return around
  const part = commonPart(around, element.getBoundingClientRect())
  if (!canBeSeen(part)) return nowhere
  const [x, y] = [overflowX, overflowY].map((overflow) =>
    overflow === 'visible' ? around : /hidden|clip/.test(overflow) ? part : undefined,
  )
  return {
    left: x?.left ?? Number.NEGATIVE_INFINITY,
    top: y?.top ?? Number.NEGATIVE_INFINITY,
    right: x?.right ?? Number.POSITIVE_INFINITY,
    bottom: y?.bottom ?? Number.POSITIVE_INFINITY,
  }
}

/** Menus and lists that a small window has no room for wait beside it. */
function pageBox(): Box {
  const { clientWidth, scrollWidth } = document.scrollingElement ?? document.documentElement
  const roots = [document.documentElement, document.body].filter((root) => root !== null)
  const isHeld = roots.some((root) => /hidden|clip/.test(getComputedStyle(root).overflowX))
  const beyond = isHeld ? 0 : scrollWidth - clientWidth
  const isLeftwards = getComputedStyle(document.documentElement).direction === 'rtl'
  return {
    left: -scrollX - (isLeftwards ? beyond : 0),
    top: -scrollY,
    right: clientWidth - scrollX + (isLeftwards ? 0 : beyond),
    // While a dialog is open, many pages can't be scrolled.
    bottom: Number.POSITIVE_INFINITY,
  }
}
