import { clamp } from '../motion/interpolate.ts'
import { easeInOutCubic } from '../motion/motion.ts'
import {
  enlarge,
  fitPage,
  frameBetween,
  type HeroFrame,
  type HeroTransform,
  transformBetween,
} from './hero_shapes.ts'

/** One moment on the way of a page out of its shape, or back into it. */
export interface HeroMoment {
  readonly frame: HeroFrame
  readonly transform: HeroTransform
  /** Less than 1 only without a shape: nothing shines through a page on its way. */
  readonly pageOpacity: number
  /** The opacity of what the shape itself shows, above the page. */
  readonly contentOpacity: number
}

export interface HeroWay {
  /** None when the shape has gone: then the page only fades. */
  readonly source: HeroFrame | undefined
  /** The page at rest. */
  readonly page: HeroFrame
}

/** Where a flight was when it was turned round, and how far it had come. */
interface CaughtFlight extends HeroMoment {
  readonly progress: number
}

const still: HeroTransform = { x: 0, y: 0, scale: 1 }

/** `progress` goes from 0, in the shape, to 1, a whole page. */
export function openingMoment(
  progress: number,
  { source, page }: HeroWay,
  caught?: CaughtFlight,
): HeroMoment {
  const opened = clamp(progress)
  if (!source) return { frame: page, transform: still, pageOpacity: opened, contentOpacity: 0 }
  if (caught) {
    const way = wayFrom(caught.progress, 1, opened)
    return {
      frame: frameBetween(caught.frame, page, way),
      transform: transformBetween(caught.transform, still, way),
      pageOpacity: 1,
      contentOpacity: caught.contentOpacity * (1 - way),
    }
  }
  const frame = frameBetween(source, page, opened)
  return { frame, transform: fitPage(frame, page), pageOpacity: 1, contentOpacity: 1 - opened }
}

/** The part of the way on which the page only gets the shape's proportions. */
const croppingShare = 0.2

/** `progress` goes from 1 back to 0. First the page is cut to the shape's proportions, then it shrinks into it. */
export function closingMoment(
  progress: number,
  { source, page }: HeroWay,
  caught?: CaughtFlight,
): HeroMoment {
  const closed = 1 - clamp(progress)
  if (!source) return { frame: page, transform: still, pageOpacity: 1 - closed, contentOpacity: 0 }
  const contentOpacity = easeInOutCubic(clamp((closed - 0.85) / 0.1))
  const opacities = { pageOpacity: 1, contentOpacity }
  if (caught) {
    const way = wayFrom(caught.progress, 0, clamp(progress))
    const frame = frameBetween(caught.frame, source, way)
    return { frame, transform: transformBetween(caught.transform, fitPage(source, page), way), ...opacities }
  }
  const cropped = enlarge(source, page)
  if (closed <= croppingShare) {
    const frame = frameBetween(page, cropped, closed / croppingShare)
    return { frame, transform: { x: -frame.left, y: -frame.top, scale: 1 }, ...opacities }
  }
  const frame = frameBetween(cropped, source, (closed - croppingShare) / (1 - croppingShare))
  const scale = frame.width / cropped.width
  return { frame, transform: { x: -cropped.left * scale, y: -cropped.top * scale, scale }, ...opacities }
}

function wayFrom(start: number, end: number, progress: number): number {
  const length = end - start
  return Math.abs(length) < 1e-6 ? 1 : clamp((progress - start) / length)
}

/** The whole journey of a page: out of its shape, back into it, and turned round as often as somebody wants. */
export class HeroFlight {
  isClosing = false
  #way: HeroWay
  #caught: CaughtFlight | undefined

  constructor(way: HeroWay) {
    this.#way = way
  }

  /** The shape or the page has another place now. */
  set way(way: HeroWay) {
    this.#way = way
  }

  momentAt(progress: number): HeroMoment {
    return (this.isClosing ? closingMoment : openingMoment)(progress, this.#way, this.#caught)
  }

  /** Goes on the other way from where it is. */
  turn(progress: number): void {
    const isUnderWay = progress > 0 && progress < 1
    this.#caught = isUnderWay ? { ...this.momentAt(progress), progress } : undefined
    this.isClosing = !this.isClosing
  }
}
