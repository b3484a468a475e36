import type { GestureProfile } from './release_rules.ts'

/** A part of the way to being whole, a frame. */
const frameShare = 0.15

/**
 * How far the overview is to be seen behind the tab in front, from 0 to 1. While it is whole, it costs the engine nothing
 * but to be drawn once: a layer that fades over the whole window takes a third of a flight's frames.
 */
export class OverviewReveal {
  value = 0

  /** A tab that fills the window hides the change. */
  depart(progress: number): void {
    if (progress === 0) this.value = 1
  }

  /** Behind a finger it appears late; behind a tab in flight it is there. */
  follow(progress: number, isInFlight: boolean, { isLeaving, isThere }: GestureProfile): number {
    const lifted = (progress - isLeaving) / (isThere - isLeaving)
    this.value = Math.min(Math.max(isInFlight ? this.value + frameShare : lifted, 0), 1)
    return this.value
  }
}
