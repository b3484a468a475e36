export interface Anchor {
  readonly left: number
  readonly width: number
  readonly height: number
}

const openRadius = 22
const edgeMargin = 12

/**
 * Between the pill of a field, at 0, and the open card, at 1, which stays inside the window. The place is relative to
 * the field.
 */
export function placeAnchoredCard(
  { left, width, height }: Anchor,
  { openWidth, windowWidth, open }: { openWidth: number; windowWidth: number; open: number },
) {
  const widest = Math.max(width, Math.min(openWidth, windowWidth - 2 * edgeMargin))
  const centred = left + (width - widest) / 2
  const openLeft = Math.max(edgeMargin, Math.min(centred, windowWidth - edgeMargin - widest))
  return {
    left: (openLeft - left) * open,
    width: width + (widest - width) * open,
    cornerRadius: height / 2 + (openRadius - height / 2) * open,
  }
}
