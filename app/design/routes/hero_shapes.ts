import type { Rect } from '../controls/chip_rects.ts'
import { clamp } from '../motion/interpolate.ts'

/** How the corners and the shadow of something look that a page opens out of. */
export interface HeroShape {
  readonly radius: number
  readonly shadowBlur: number
  readonly shadowOffset: number
  readonly shadowOpacity: number
}

/** A shape somewhere in the window. */
export interface HeroFrame extends HeroShape, Rect {}

/** How a page of full size lies in its frame, from the frame's top left corner. */
export interface HeroTransform {
  readonly x: number
  readonly y: number
  readonly scale: number
}

export const plainShape: HeroShape = { radius: 0, shadowBlur: 0, shadowOffset: 0, shadowOpacity: 0 }

/** Between two frames the middle moves and the size changes. */
export function frameBetween(from: HeroFrame, to: HeroFrame, progress: number): HeroFrame {
  const mix = (one: number, other: number) => one + (other - one) * clamp(progress)
  const width = Math.max(mix(from.width, to.width), 1)
  const height = Math.max(mix(from.height, to.height), 1)
  return {
    left: mix(from.left + from.width / 2, to.left + to.width / 2) - width / 2,
    top: mix(from.top + from.height / 2, to.top + to.height / 2) - height / 2,
    width,
    height,
    radius: Math.max(mix(from.radius, to.radius), 0),
    shadowBlur: Math.max(mix(from.shadowBlur, to.shadowBlur), 0),
    shadowOffset: mix(from.shadowOffset, to.shadowOffset),
    shadowOpacity: clamp(mix(from.shadowOpacity, to.shadowOpacity)),
  }
}

export function transformBetween(from: HeroTransform, to: HeroTransform, progress: number): HeroTransform {
  const mix = (one: number, other: number) => one + (other - one) * clamp(progress)
  return { x: mix(from.x, to.x), y: mix(from.y, to.y), scale: Math.max(mix(from.scale, to.scale), 0.001) }
}

/** The page covers its frame: its middle is seen, from the top. */
export function fitPage(frame: Rect, page: Pick<Rect, 'width' | 'height'>): HeroTransform {
  const scale = Math.max(frame.width / Math.max(page.width, 1), frame.height / Math.max(page.height, 1))
  return { x: (frame.width - page.width * scale) / 2, y: 0, scale }
}

/** The frame as large as fits into the page, at its top. */
export function enlarge(frame: HeroFrame, page: Rect): HeroFrame {
  const scale = Math.min(page.width / frame.width, page.height / frame.height)
  const [width, height] = [frame.width * scale, frame.height * scale]
  return {
    left: page.left + (page.width - width) / 2,
    top: page.top,
    width,
    height,
    radius: frame.radius * scale,
    shadowBlur: frame.shadowBlur * scale,
    shadowOffset: frame.shadowOffset * scale,
    shadowOpacity: frame.shadowOpacity,
  }
}
