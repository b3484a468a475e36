/**
 * The engine marks nothing after a press beside the words, and whoever wants a whole line often begins a little before
 * it. From there the marking is led by hand.
 */
export function markFromBeside(
  layer: HTMLElement,
  pieces: readonly HTMLElement[],
  signal: AbortSignal,
): void {
  const begin = (press: MouseEvent) => {
    if (press.button !== 0 || press.shiftKey || press.target !== layer) return
    const start = nearestPlace(pieces, press)
    if (!start) return
    press.preventDefault()
    getSelection()?.collapse(start.offsetNode, start.offset)
    const ending = new AbortController()
    const follow = ({ clientX, clientY }: MouseEvent) => {
      const place = document.caretPositionFromPoint(clientX, clientY)
      // Beside the words it stays where it was.
      if (place?.offsetNode instanceof Text && place.offsetNode.parentElement?.closest('.textLayer'))
        getSelection()?.extend(place.offsetNode, place.offset)
    }
    addEventListener('mousemove', follow, { signal: ending.signal })
    addEventListener('mouseup', () => ending.abort(), { signal: ending.signal })
  }
  layer.addEventListener('mousedown', begin, { signal })
}

function nearestPlace(pieces: readonly HTMLElement[], { clientX: x, clientY: y }: MouseEvent) {
  const [nearest] = pieces
    .map((piece) => piece.getBoundingClientRect())
    .filter(({ top, bottom, width }) => width > 0 && top <= y && y <= bottom)
    .map(({ left, right }) => ({ left, right, distance: Math.max(left - x, x - right) }))
    .sort((one, other) => one.distance - other.distance)
  if (!nearest) return undefined
  const inside = Math.min(Math.max(x, nearest.left + 1), nearest.right - 1)
  const place = document.caretPositionFromPoint(inside, y)
  return place?.offsetNode instanceof Text ? place : undefined
}
