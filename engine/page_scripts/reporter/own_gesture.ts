/** Maps and the like say by a style that the engine should leave such a gesture to them. The root's is ours. */
export function hasOwnGesture(event: Event): boolean {
  return event
    .composedPath()
    .some(
      (element) =>
        element instanceof Element &&
        element !== document.documentElement &&
        !/auto|manipulation|pinch-zoom/.test(getComputedStyle(element).touchAction),
    )
}
