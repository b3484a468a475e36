import type { Rect } from '../../design/controls/chip_rects.ts'

export interface Point {
  readonly x: number
  readonly y: number
}

/** Where a tab is drawn: in front it is as large as its page, in the overview as its card, and on the way in between. */
export interface CardFrame extends Rect {
  readonly radius: number
}

/** Behind something that comes over the whole page, this part of it gives way. */
const mostReceded = 0.035

/** The page in front, which draws back into its middle. */
export function recededFrame({ left, top, width, height }: Rect, recession: number): CardFrame {
  const less = mostReceded * recession
  return {
    left: left + (width * less) / 2,
    top: top + (height * less) / 2,
    width: width * (1 - less),
    height: height * (1 - less),
    radius: liftedRadius * recession,
  }
}

/** Between two tabs side by side. */
const gap = 24
/** How far a finger goes until the page is half as large. */
export const liftDistance = 180
/** The page rises further than the finger, so that it comes free from it. */
const riseAhead = 112
const liftedRadius = 28
/** The corners grow round over the first pixels, or they would jump under the finger. */
const roundingDistance = 24

export interface Lift {
  /** 0 for a page in front, 1 for a card of half its size. */
  readonly progress: number
  /** How far the finger has moved it sideways. */
  readonly aside: number
  /** Where it was when the finger caught it. */
  readonly from: CardFrame
  readonly fromProgress: number
}

/** A page that a finger pulls up, or a card that it has caught: it shrinks to its bottom edge and follows sideways. */
export function liftedFrame({ progress, aside, from, fromProgress }: Lift): CardFrame {
  const base = Math.min(Math.max(fromProgress, 0), 1)
  const size = sizeAt(progress) / sizeAt(base)
  const [width, height] = [from.width * size, from.height * size]
  const moved = (progress - base) * liftDistance
  const top = from.top + from.height - height - moved - riseAhead * (progress - base)
  const roundness = Math.min(Math.hypot(aside, moved) / roundingDistance, 1)
  return {
    left: from.left + (from.width - width) / 2 + aside,
    top: withinWindow(top, height, from, progress),
    width,
    height,
    radius: from.radius + (liftedRadius - from.radius) * roundness,
  }
}

function sizeAt(progress: number): number {
  return progress <= 1 ? 1 - progress / 2 : 0.5 / progress
}

function withinWindow(top: number, height: number, from: Rect, progress: number): number {
  const highest = Math.min(0, from.top)
  return progress <= 1 && top < highest ? highest : Math.min(top, from.top + from.height - height)
}

/** How far a tab in this frame moves sideways until its neighbour stands in its place. */
export function strideOf(frame: Rect): number {
  return frame.width + gap
}

/** The tab beside the one in `frame`: -1 for the one before, 1 for the next. */
export function neighbourFrame(frame: CardFrame, side: -1 | 1): CardFrame {
  return { ...frame, left: frame.left + side * strideOf(frame) }
}
