/** Faster than half the row in a second is a flick. */
const flickSpeed = 0.5

/**
 * Which item a dragged indicator comes to rest on. `place` counts items from the first, and a flick moves at least one
 * item on.
 */
export function restingPlace(place: number, placesPerSecond: number, count: number): number {
  const last = count - 1
  const nearest = placeWithin(place, last)
  const speed = placesPerSecond / last
  if (Math.abs(speed) <= flickSpeed) return nearest
  const projected = placeWithin(place + 0.25 * placesPerSecond, last)
  return speed > 0
    ? Math.min(Math.max(projected, nearest + 1), last)
    : Math.max(Math.min(projected, nearest - 1), 0)
}

function placeWithin(place: number, last: number): number {
  return Math.min(Math.max(Math.round(place), 0), last)
}
