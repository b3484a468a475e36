import type { Landing } from './flight.ts'
import type { GestureProfile } from './release_rules.ts'

/** How far the overview is to be seen behind the tab in front, from 0 to 1. */
export class OverviewReveal {
  value = 0
  /** Where the flight began. */
  #from = { progress: 0, value: 0 }

  depart(progress: number): void {
    this.#from = { progress, value: this.value }
  }

  /** Behind a finger it appears late, on the way to a card soon, and on the way to the front it fades until the end. */
  follow(progress: number, landing: Landing | undefined, { isLeaving, isThere }: GestureProfile): number {
    if (!landing) {
      this.value = clamped((progress - isLeaving) / (isThere - isLeaving))
      return this.value
    }
    const { progress: start, value } = this.#from
    const end = landing === 'card' ? 1 : 0
    const share = start === end ? 1 : clamped((progress - start) / (end - start))
    this.value = value + (end - value) * (landing === 'card' ? clamped(share * 1.6) : share)
    return this.value
  }
}

function clamped(share: number): number {
  return Math.min(Math.max(share, 0), 1)
}
