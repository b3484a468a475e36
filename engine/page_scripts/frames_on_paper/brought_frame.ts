import { type Box, canBeSeen, commonPart } from '../find_in_page/box.ts'
import { drawnParentOf } from '../find_in_page/drawn_parent.ts'
import { Sight } from '../find_in_page/sight.ts'
import { adoptSheet } from './adopt_sheet.ts'

const transparent = 'rgba(0, 0, 0, 0)'
const mark = 'data-brought'
/** Else what a page moves softly would only be on its way. */
const still = `:has([${mark}]), [${mark}] { transition: none !important }`
const sheet = new CSSStyleSheet()

/** A frame that is drawn in the upper left of what is in sight. Nothing else moves, and the page hears of nothing. */
export class BroughtFrame {
  readonly scale: number
  readonly #frame: HTMLElement
  readonly #screen: Box
  /** What cuts the frame off, or isn't drawn while out of sight, comes along. */
  readonly #moved: Element
  readonly #rules: string

  /** Enlarged up to that scale where there is room. */
  static bring(frame: HTMLElement, screen: Box, largestScale = 1) {
    const around: Element[] = []
    for (let each: Element | null = frame; each; each = drawnParentOf(each)) around.push(each)
    const styles = around.map((element) => getComputedStyle(element))
    const isShown = frame.checkVisibility({ opacityProperty: true, visibilityProperty: true })
    return isShown ? new BroughtFrame(around, styles, screen, largestScale) : undefined
  }

  private constructor(
    around: readonly Element[],
    styles: readonly CSSStyleDeclaration[],
    screen: Box,
    largestScale: number,
  ) {
    this.#screen = screen
    const inBody = styles.slice(0, around.indexOf(document.body))
    const outermost = inBody.findLastIndex(
      ({ overflow, contentVisibility }) => overflow !== 'visible' || contentVisibility === 'auto',
    )
    const at = Math.max(outermost, 0)
    this.#frame = around[0] as HTMLElement
    this.#moved = around[at] as Element
    const { width, height } = this.#moved.getBoundingClientRect()
    // Were it larger than the page's window, that would get bars to scroll with, and another size.
    const room = Math.min((screen.right - screen.left) / width, (screen.bottom - screen.top) / height)
    this.scale = Math.max(1, Math.min(largestScale, room))
    const behind = styles.find(({ backgroundColor }) => backgroundColor !== transparent)
    this.#rules = `${still}
:has([${mark}]), [${mark}] { z-index: 2147483647 !important }
[${mark}~=frame] { background: ${behind?.backgroundColor ?? 'Canvas'} !important }
[${mark}~=moved] { transform-origin: 0 0 !important; scale: ${this.scale} !important${styles[at]?.position === 'static' ? '; position: relative !important' : ''} }`
    this.#frame.setAttribute(mark, 'frame')
    this.#moved.setAttribute(mark, this.#moved === this.#frame ? 'frame moved' : 'moved')
    adoptSheet(this.#frame, sheet)
    adoptSheet(this.#moved, sheet)
  }

  /** By so much of it that is out of sight to the left and above. */
  put(hiddenLeft = 0, hiddenTop = 0): void {
    const move = (x: number, y: number) =>
      sheet.replaceSync(`${this.#rules}[${mark}~=moved] { translate: ${x}px ${y}px !important }`)
    move(0, 0)
    const home = this.box
    move(this.#screen.left - hiddenLeft - home.left, this.#screen.top - hiddenTop - home.top)
  }

  get box(): Box {
    return this.#frame.getBoundingClientRect()
  }

  get partInSight(): Box | undefined {
    const part = new Sight().visiblePart(this.box, this.#frame)
    const partInSight = part && commonPart(part, this.#screen)
    return partInSight && canBeSeen(partInSight) ? partInSight : undefined
  }

  putBack(): void {
    sheet.replaceSync(still)
    // It has to be there before anything may move softly again.
    this.#moved.getBoundingClientRect()
    for (const element of [this.#frame, this.#moved]) element.removeAttribute(mark)
    sheet.replaceSync('')
  }
}
