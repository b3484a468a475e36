import type { Rect } from '../../design/controls/chip_rects.ts'
import { drawInFrame } from '../../webview/draw_in_frame.ts'
import { keepKeysUntil } from '../../webview/page_keyboard.ts'
import type { PagePlace } from '../../webview/page_layer.ts'
import type { CardLook } from '../overview/cards/card_motion.ts'
import { titleHeight } from '../overview/grid_geometry.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { pageOf } from '../tabs/tab_state.ts'
import type { CardFrame } from './card_frame.ts'
import type { Flight, FlightPoint } from './flight.ts'

/**
 * What lies above what: the overview's cards, tabs on their way to them, the overview's bars, tabs in front and on their
 * way there, the bars of the browser. Each tab has a live page and, right above it, what may stand in its place.
 */
const firstInFront = 10

const inPlace: CardLook = { offset: 0, scale: 1, opacity: 1 }

/** A tab that the scene shows: its live page with what stands in its place, drawn in one frame. */
export class StagedTab {
  readonly tabId: string
  point: FlightPoint
  flight: Flight | undefined
  /** Whether it lies above the overview's bars. */
  isRaised = true
  /** Beside the tab in front its picture is enough: showing a live page and hiding it again costs more than it gives. */
  isLive = true
  /** The look of the card on which the tab stands. */
  cardLook: CardLook = inPlace
  readonly #surface: () => HTMLElement | undefined
  #drawn: PagePlace | undefined
  #wasLive = false
  #drawnOn: HTMLElement | undefined

  constructor(tabId: string, point: FlightPoint, surface: () => HTMLElement | undefined) {
    this.tabId = tabId
    this.point = point
    this.#surface = surface
  }

  /** Of tabs in front, the one with the higher place lies above. */
  draw(area: Rect, place: number): void {
    const { left, top, width, height, radius } = this.point
    const isInPlace = left === area.left && top === area.top && width === area.width && height === area.height
    const isOnCard = !this.isRaised && !this.flight
    const framed = { left, top, width, height, radius, isCentred: !hasWebPage(this.tabId) }
    const frame = isInPlace && radius === 0 ? undefined : isOnCard ? movedWith(this.cardLook, framed) : framed
    // On its way to a card it goes below the overview's bars once it no longer covers them.
    const isAbove = this.isRaised || (this.flight && this.point.progress < 0.5)
    const order = isAbove ? firstInFront + 2 * place : 0
    const drawn = { ...area, frame, order, opacity: isOnCard ? this.cardLook.opacity : 1 }
    const surface = this.#surface()
    if (surface && (surface !== this.#drawnOn || !isSame(drawn, this.#drawn))) {
      drawInFrame(surface, { ...drawn, order: order + 1 })
      surface.toggleAttribute('data-in-flight', frame !== undefined)
    }
    this.#drawnOn = surface
    const isNew = !isSame(drawn, this.#drawn) || this.isLive !== this.#wasLive
    this.#drawn = drawn
    this.#wasLive = this.isLive
    if (isNew) findTab(this.tabId)?.place(this.isLive ? drawn : undefined)
  }

  advance(durationMs: number, isAtOnce: boolean): void {
    const { flight } = this
    if (!flight) return
    flight.advance(durationMs, isAtOnce)
    this.point = flight.point
    if (flight.isDone) this.flight = undefined
  }

  /** The live page lives on, hidden. */
  leave(): void {
    findTab(this.tabId)?.place(undefined)
  }
}

/** A card grows and shrinks around its middle, its title included. */
function movedWith({ offset, scale }: CardLook, frame: CardFrame): CardFrame {
  const { left, top, width, height, radius } = frame
  const aside = (width * (1 - scale)) / 2
  const below = ((height + titleHeight) * (1 - scale)) / 2
  const size = { width: width * scale, height: height * scale, radius: radius * scale }
  return { ...frame, left: left + aside + offset, top: top + below, ...size }
}

function isSame(one: PagePlace, other: PagePlace | undefined): boolean {
  if (!other || one.order !== other.order || one.opacity !== other.opacity) return false
  if (!one.frame !== !other.frame) return false
  const sides = ['left', 'top', 'width', 'height'] as const
  return (
    sides.every((side) => one[side] === other[side] && one.frame?.[side] === other.frame?.[side]) &&
    one.frame?.radius === other.frame?.radius
  )
}

/** A page of our own is shown by its card itself, and has no live one. */
export function hasWebPage(tabId: string | undefined): boolean {
  const tab = findTab(tabId ?? '')
  return !!tab && pageOf(tab.state) === 'webView' && tab.page !== undefined
}

/** What is typed until the tab is in front is for its page, though that may only come. */
export function keepKeysFor(tabId: string, opening: Promise<unknown>): void {
  const hasPage = () => {
    const tab = findTab(tabId)
    return !!tab && pageOf(tab.state) === 'webView'
  }
  void keepKeysUntil(opening.then(hasPage))
}
