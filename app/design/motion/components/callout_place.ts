interface Span {
  readonly left: number
  readonly width: number
}

interface CalloutPlace {
  readonly left: number
  readonly width: number
  /** Where the arrow points to, from the bubble's left edge. */
  readonly arrowLeft: number
}

/** How near to a corner the arrow may come, as a part of half the bubble's width. */
const arrowReach = 0.8

/** Centred on its target, as far as the window's sides allow; the arrow makes up for the rest. */
export function placeCallout(
  target: Span | undefined,
  windowWidth: number,
  { maxWidth = 340, sideMargin = 16 }: { maxWidth?: number; sideMargin?: number } = {},
): CalloutPlace {
  const width = Math.min(maxWidth, Math.max(windowWidth - 2 * sideMargin, 0))
  const half = width / 2
  const targetCentre = target ? target.left + target.width / 2 : windowWidth / 2
  const centre = Math.max(Math.min(targetCentre, windowWidth - sideMargin - half), half + sideMargin)
  const arrow = half && Math.min(Math.max((targetCentre - centre) / half, -arrowReach), arrowReach)
  return { left: centre - half, width, arrowLeft: half + arrow * half }
}
