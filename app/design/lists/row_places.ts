interface RowBox {
  readonly top: number
  readonly bottom: number
}

/** Rows of different heights, as they lay when a drag began. */
export interface RowPlaces {
  /** A row leaves the list by no more than a little. */
  readonly within: (from: number, distance: number) => number
  /** Where a row belongs that has come so far. */
  readonly placeAt: (from: number, distance: number) => number
  /** How far it is from one place to another. */
  readonly wayOf: (from: number, to: number) => number
  /** How far another row moves to make room. */
  readonly givenWay: (place: number, drag: { readonly from: number; readonly to: number }) => number
}

const slack = 16

export function rowPlaces(boxes: readonly RowBox[]): RowPlaces {
  const box = (at: number) => boxes[at] ?? { top: 0, bottom: 0 }
  const middle = (at: number) => (box(at).top + box(at).bottom) / 2
  const wayOf = (from: number, to: number) =>
    to > from ? box(to).bottom - box(from).bottom : box(to).top - box(from).top
  return {
    wayOf,
    within: (from, distance) =>
      Math.min(Math.max(distance, wayOf(from, 0) - slack), wayOf(from, boxes.length - 1) + slack),
    // It passes a row once its leading edge is beyond that row's middle.
    placeAt(from, distance) {
      const edge = (distance > 0 ? box(from).bottom : box(from).top) + distance
      const passedDown = boxes.filter((_, at) => at > from && edge > middle(at)).length
      const passedUp = boxes.filter((_, at) => at < from && edge < middle(at)).length
      return from + passedDown - passedUp
    },
    givenWay(place, { from, to }) {
      const isPassedDown = place > from && place <= to
      const isPassedUp = place < from && place >= to
      if (!isPassedDown && !isPassedUp) return 0
      // The room that the dragged row leaves, with the gap beside it.
      const room =
        from + 1 < boxes.length ? box(from + 1).top - box(from).top : box(from).bottom - box(from - 1).bottom
      return isPassedDown ? -room : room
    },
  }
}
