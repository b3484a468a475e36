/** How fast the slider must be, in slots per second, to go on to the next slot by itself. */
const flickSpeed = 0.55

/** The slot in which a released slider comes to rest. The one after the last window makes a new one. */
export function restingSlot(position: number, slotsPerSecond: number, windowCount: number): number {
  const last = windowCount - 1
  // Nobody makes a window by a flick.
  if (windowCount > 0 && position >= last) return position >= last + 0.5 ? windowCount : last
  const round =
    slotsPerSecond > flickSpeed ? Math.ceil : slotsPerSecond < -flickSpeed ? Math.floor : Math.round
  return Math.min(Math.max(round(position), 0), windowCount)
}

export function settleDurationMs(slots: number, slotsPerSecond: number): number {
  const speed = Math.min(Math.abs(slotsPerSecond), 3)
  return Math.round(Math.min(Math.max(slots * 70 + 190 - speed * 18, 140), 280))
}
