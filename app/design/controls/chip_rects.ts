export interface Rect {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
}

/** On the way from one rectangle to another, `progress` from 0 to 1. */
export function rectBetween(from: Rect, to: Rect, progress: number): Rect {
  const between = (side: keyof Rect) => from[side] + (to[side] - from[side]) * progress
  return { left: between('left'), top: between('top'), width: between('width'), height: between('height') }
}

export function coversMostOf(chip: Rect, cover: Rect): boolean {
  const width = Math.min(chip.left + chip.width, cover.left + cover.width) - Math.max(chip.left, cover.left)
  const height = Math.min(chip.top + chip.height, cover.top + cover.height) - Math.max(chip.top, cover.top)
  return width > 0 && height > 0 && width * height > (chip.width * chip.height) / 2
}
