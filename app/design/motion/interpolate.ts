export function clamp(value: number, lowest = 0, highest = 1): number {
  return Math.min(Math.max(value, lowest), highest)
}

/** `progress` 0 is the beginning, 1 the end. */
export function mix(from: number, to: number, progress: number): number {
  return from + (to - from) * progress
}
