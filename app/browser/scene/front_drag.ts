import type { Size } from '../overview/grid_geometry.ts'
import { type CardFrame, type Lift, liftDistance, liftedFrame, type Point, strideOf } from './card_frame.ts'
import { gestureProfileOf, liftProgress, liftVelocity, opensOverview } from './release_rules.ts'

/** The neighbour that takes the place of the tab in front: -1 for the one before, 1 for the next. */
export type Side = -1 | 1

export type Release = 'back' | 'overview' | Side

/** So far a tab follows at most on a side where it has no neighbour. */
const looseDistance = 150

/** Where a finger has caught the tab. */
interface Caught {
  readonly frame: CardFrame
  readonly progress: number
  /** On its way into its card or out of it, where it has no neighbours. */
  readonly isInFlight: boolean
  /** How far an earlier drag has left it from there. */
  readonly rest?: { readonly progress: number; readonly aside: number; readonly isSideways: boolean }
}

/**
 * A finger on the tab in front. It begins by lifting the tab; going sideways, it moves the neighbours into its place, and
 * whoever goes up again lifts.
 */
export class FrontDrag {
  /** Between two neighbours, or on the way to the overview. */
  isSideways: boolean
  readonly #window: Size
  readonly #caught: Caught
  #aside: number
  #up: number
  /** How far it went sideways since the last change of tabs; before the first one, since the press. */
  #sinceChange: number
  #progress: number
  /** Nothing can take its place on this side. */
  #isHeld = false

  constructor(window: Size, caught: Caught) {
    this.#window = window
    this.#caught = caught
    const { progress, aside, isSideways } = caught.rest ?? { progress: 0, aside: 0, isSideways: false }
    this.#aside = aside
    // The tab that an earlier swipe has brought is still on its way: this one brings another.
    this.#sinceChange = isSideways ? 0 : aside
    this.#up = progress * liftDistance
    this.#progress = caught.progress + progress
    this.isSideways = isSideways
  }

  get #profile() {
    return gestureProfileOf(this.#window)
  }

  get isCaught(): boolean {
    return this.#caught.isInFlight
  }

  get lift(): Lift {
    const { frame, progress } = this.#caught
    const aside = this.#isHeld ? this.#aside / (1 + Math.abs(this.#aside) / looseDistance) : this.#aside
    return { progress: this.#progress, aside, from: frame, fromProgress: progress }
  }

  get frame(): CardFrame {
    return liftedFrame(this.lift)
  }

  /** Where it was a millisecond ago, at this speed in pixels a second. */
  before({ x, y }: Point): Lift {
    const { lift } = this
    return { ...lift, progress: lift.progress - liftVelocity({ x, y }) / 1000, aside: lift.aside - x / 1000 }
  }

  /** Answers the side on which the neighbour is in the middle now: it goes on as the tab in front. */
  moveBy({ x, y }: Point, neighbours: ReadonlySet<Side>): Side | undefined {
    const side: Side = this.#aside > 0 ? -1 : 1
    const isOutward = x * this.#aside > 0 || y < -1
    const isPastMiddle = Math.abs(this.#aside) > strideOf(this.frame) / 2
    const passed = this.isSideways && isOutward && isPastMiddle && neighbours.has(side) ? side : undefined
    if (passed !== undefined) {
      this.#aside += passed * strideOf(this.frame)
      this.#sinceChange = 0
    }
    this.#aside += x
    this.#sinceChange += x
    this.#up -= y
    const { progress } = this.#caught
    this.#progress = liftProgress(progress + this.#up / liftDistance, this.#window, progress)
    this.#turn(y)
    this.#isHeld = this.isSideways && !neighbours.has(this.#aside > 0 ? -1 : 1)
    return passed
  }

  #turn(y: number): void {
    const { isLeaving, sideSlop, sideDominance } = this.#profile
    const isLow = this.#progress < isLeaving
    if (this.isSideways) {
      this.isSideways = isLow && y >= -8
    } else if (!this.#caught.isInFlight) {
      const aside = Math.abs(this.#aside)
      this.isSideways = isLow && aside >= sideSlop && aside > Math.abs(this.#up) * sideDominance
    }
  }

  /** The velocity in pixels a second. */
  release(velocity: Point, neighbours: ReadonlySet<Side>): Release {
    if (!this.isSideways) return opensOverview(this.#progress, velocity, this.#profile) ? 'overview' : 'back'
    const side: Side = this.#sinceChange > 0 ? -1 : 1
    const isFarEnough = Math.abs(this.#sinceChange) >= this.#profile.changeDistance
    return isFarEnough && neighbours.has(side) ? side : 'back'
  }
}
