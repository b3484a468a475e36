import { type Box, canBeSeen, commonPart, viewportBox } from './box.ts'
import { drawnParentOf, isDrawnIn } from './drawn_parent.ts'

const everywhere: Box = {
  left: Number.NEGATIVE_INFINITY,
  top: Number.NEGATIVE_INFINITY,
  right: Number.POSITIVE_INFINITY,
  bottom: Number.POSITIVE_INFINITY,
}
/** Asking what lies at a point is dear, and in a full page many matches stand side by side. */
const coverCell = { width: 64, height: 12 }

/** What can be seen of a page as it stands at one moment: it remembers what it has read of each element. */
export class Sight {
  readonly viewport = viewportBox()
  readonly #windows = new Map<Element, Box>()
  readonly #shown = new Map<Element, boolean>()
  readonly #pinned = new Map<Element, Element | null>()
  readonly #covers = new Map<string, Element | null>()

  /** The part of the box that nothing hides, if there is any. The box belongs to what the element holds. */
  visiblePart(box: Box, element: Element): Box | undefined {
    if (!canBeSeen(commonPart(box, this.viewport)) || !this.#isShown(element)) return undefined
    const part = commonPart(box, this.#windowOf(element))
    return canBeSeen(part) && !this.isCovered(part, element) ? part : undefined
  }

  /**
   * Whether something that stays in place while the page scrolls, such as a header or a dialog, lies over it. Other
   * things above a text are mostly transparent, as links that fill a whole card.
   */
  isCovered({ left, top, right, bottom }: Box, element: Element): boolean {
    const [x, y] = [(left + right) / 2, (top + bottom) / 2]
    const cell = `${Math.floor(x / coverCell.width)} ${Math.floor(y / coverCell.height)}`
    let cover = this.#covers.get(cell)
    if (cover === undefined) {
      cover = this.#pinnedAround(topmostAt(x, y))
      this.#covers.set(cell, cover)
    }
    return cover !== null && !isDrawnIn(element, cover)
  }

  #isShown(element: Element): boolean {
    const known = this.#shown.get(element)
    if (known !== undefined) return known
    const isShown = element.checkVisibility({ visibilityProperty: true, opacityProperty: true })
    this.#shown.set(element, isShown)
    return isShown
  }

  /** Through which the element's content is seen. */
  #windowOf(element: Element): Box {
    const known = this.#windows.get(element)
    if (known) return known
    const style = getComputedStyle(element)
    const parent = clippingParentOf(element, style)
    const around = parent ? this.#windowOf(parent) : this.viewport
    const own = clippedBy(element, style)
    const window = own ? commonPart(around, own) : around
    this.#windows.set(element, window)
    return window
  }

  #pinnedAround(element: Element | null): Element | null {
    if (!element) return null
    const known = this.#pinned.get(element)
    if (known !== undefined) return known
    const pinned = isPinned(element) ? element : this.#pinnedAround(drawnParentOf(element))
    this.#pinned.set(element, pinned)
    return pinned
  }
}

function isPinned(element: Element): boolean {
  // The engine's viewer draws a document below its text.
  if (element.matches('embed[type="application/x-google-chrome-pdf"]')) return false
  const { position } = getComputedStyle(element)
  return position === 'fixed' || position === 'sticky' || element.matches(':modal, :popover-open')
}

function topmostAt(x: number, y: number): Element | null {
  let found = document.elementFromPoint(x, y)
  for (let root = found?.shadowRoot; root; root = found?.shadowRoot) {
    const inside = root.elementFromPoint(x, y)
    if (inside?.getRootNode() !== root) break
    found = inside
  }
  return found
}

/** What is taken out of the flow is not clipped by all that it stands in. */
export function clippingParentOf(element: Element, { position }: CSSStyleDeclaration): Element | null {
  let parent = drawnParentOf(element)
  if (position !== 'absolute' && position !== 'fixed') return parent
  while (parent) {
    const style = getComputedStyle(parent)
    const { transform, translate, rotate, scale, perspective, filter, contain } = style
    if (position === 'absolute' && style.position !== 'static') break
    if ([transform, translate, rotate, scale, perspective, filter].some((value) => value !== 'none')) break
    if (/paint|layout|strict|content/.test(contain)) break
    parent = drawnParentOf(parent)
  }
  return parent
}

function clippedBy(
  element: Element,
  { display, overflowX, overflowY }: CSSStyleDeclaration,
): Box | undefined {
  if ((overflowX === 'visible' && overflowY === 'visible') || display === 'inline' || display === 'contents')
    return undefined
  // What these two say holds for the whole viewport, unless the root has said it already.
  if (element === document.documentElement) return undefined
  if (element === document.body && getComputedStyle(document.documentElement).overflowX === 'visible')
    return undefined
  const { left, top, right, bottom } = element.getBoundingClientRect()
  return {
    ...everywhere,
    ...(overflowX !== 'visible' && { left, right }),
    ...(overflowY !== 'visible' && { top, bottom }),
  }
}
