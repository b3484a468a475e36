import { clamp } from '../../../design/motion/interpolate.ts'

/** Of the way from the pill to the whole window. */
export const halfOpen = 0.58

/** In pixels. */
interface SheetRoom {
  readonly height: number
  /** How far above the window's end the pill floats. */
  readonly pillBottom: number
  readonly safeBottom: number
  readonly keyboard: number
}

const pillHeight = 42
const pillMargin = 20
const roundness = 22

/** The sheet from the pill, at 0, to the whole window, at 1. */
export class SheetShape {
  readonly halfHeight: number
  readonly #toHalf: number
  readonly #toFull: number
  readonly #room: SheetRoom

  constructor(room: SheetRoom) {
    const { height, safeBottom, keyboard, pillBottom } = room
    this.#room = room
    this.halfHeight = Math.min(height, Math.max(safeBottom + 376, halfOpen * height + keyboard))
    this.#toHalf = Math.max(1, this.halfHeight - pillHeight - pillBottom)
    this.#toFull = Math.max(1, height - this.halfHeight)
  }

  at(value: number) {
    const half = clamp(value / halfOpen)
    const full = pastHalf(value)
    return {
      height:
        pillHeight + (this.halfHeight - pillHeight) * half + (this.#room.height - this.halfHeight) * full,
      bottom: this.#room.pillBottom * (1 - half),
      margin: pillMargin * (1 - half),
      radius: roundness * (1 - full),
      /** How far the pill has become the head of the sheet. */
      open: half,
    }
  }

  /** A finger moves the edge of the sheet as far as itself. */
  moved(value: number, pixels: number): number {
    const before =
      value < halfOpen
        ? (value / halfOpen) * this.#toHalf
        : this.#toHalf + ((value - halfOpen) / (1 - halfOpen)) * this.#toFull
    const after = Math.min(Math.max(before - pixels, 0), this.#toHalf + this.#toFull)
    return after < this.#toHalf
      ? (after / this.#toHalf) * halfOpen
      : halfOpen + ((after - this.#toHalf) / this.#toFull) * (1 - halfOpen)
  }

  /** Of the value, from that of a finger that moves downwards. */
  speedAt(value: number, pixelsPerSecond: number): number {
    return value < halfOpen
      ? (-pixelsPerSecond * halfOpen) / this.#toHalf
      : (-pixelsPerSecond * (1 - halfOpen)) / this.#toFull
  }
}

/** How far the sheet is on its way from half the window to all of it. */
export function pastHalf(value: number): number {
  return clamp((value - halfOpen) / (1 - halfOpen))
}

const fling = 700

/** Where the sheet comes to rest. */
export function restAfter(value: number, pixelsPerSecond: number): number {
  if (pixelsPerSecond < -fling) return 1
  if (pixelsPerSecond > fling || value < 0.29) return 0
  return value > 0.79 ? 1 : halfOpen
}
