export interface Anchor {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
}

const openRadius = 22
/** A field this high or higher isn't compact. */
const fullFieldHeight = 34

/** Between the pill that covers its field, at 0, and the open card, at 1. */
export function placeAnchoredCard({ left, width, height }: Anchor, openWidth: number, open: number) {
  return {
    centre: left + width / 2,
    width: width + (openWidth - width) * open,
    cornerRadius: height / 2 + (openRadius - height / 2) * open,
    compaction: Math.min(Math.max((fullFieldHeight - height) / 12, 0), 1) * (1 - open),
  }
}
