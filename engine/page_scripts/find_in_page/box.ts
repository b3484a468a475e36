/** In the frame's viewport. */
export interface Box {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

export function commonPart(one: Box, other: Box): Box {
  return {
    left: Math.max(one.left, other.left),
    top: Math.max(one.top, other.top),
    right: Math.min(one.right, other.right),
    bottom: Math.min(one.bottom, other.bottom),
  }
}

export function boxAround(boxes: readonly Box[]): Box {
  return {
    left: Math.min(...boxes.map(({ left }) => left)),
    top: Math.min(...boxes.map(({ top }) => top)),
    right: Math.max(...boxes.map(({ right }) => right)),
    bottom: Math.max(...boxes.map(({ bottom }) => bottom)),
  }
}

/** Text that is only meant to be read aloud often stands in a box of one pixel. */
export function canBeSeen({ left, top, right, bottom }: Box): boolean {
  return right - left > 1 && bottom - top > 1
}

/** What a person sees of the frame, also when they have zoomed in with their fingers. */
export function viewportBox(): Box {
  const { offsetLeft: left, offsetTop: top, width, height } = visualViewport as VisualViewport
  return { left, top, right: left + width, bottom: top + height }
}
