/**
 * What has once been prevented can't be let go again, and what hasn't, the engine takes for our whole window. So the
 * page is shown a copy, and keeps the event when it has a use of its own for that.
 */
export function isUsedByPage(
  event: KeyboardEvent | WheelEvent,
  target = event.composedPath()[0] ?? null,
): boolean {
  const copy =
    event instanceof KeyboardEvent
      ? new KeyboardEvent(event.type, event)
      : new WheelEvent(event.type, event as WheelEventInit)
  return !(target ?? document).dispatchEvent(copy)
}
