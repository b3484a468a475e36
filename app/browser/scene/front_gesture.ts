import { PhysicalSpring } from '../../design/motion/motion.ts'
import type { Size } from '../overview/grid_geometry.ts'
import { type CardFrame, type Lift, liftedFrame, type Point, strideOf } from './card_frame.ts'
import { type FlightPoint, velocityBetween } from './flight.ts'
import { FrontDrag, type Release, type Side } from './front_drag.ts'
import { liftVelocity } from './release_rules.ts'

/** The tab comes back to its place, or its neighbour goes on into it. */
interface Return {
  readonly from: Lift
  readonly isSideways: boolean
  readonly spring: PhysicalSpring
  elapsedMs: number
}

const still = { x: 0, y: 0 }

/** A finger on the tab in front, and what follows when it lets go. Another finger takes over wherever that is. */
export class FrontGesture {
  #drag: FrontDrag | undefined
  #return: Return | undefined

  get isActive(): boolean {
    return this.#drag !== undefined || this.#return !== undefined
  }

  get isDragging(): boolean {
    return this.#drag !== undefined
  }

  get isSideways(): boolean {
    return (this.#drag ?? this.#return)?.isSideways ?? false
  }

  get lift(): Lift | undefined {
    return this.#drag?.lift ?? (this.#return && liftOf(this.#return))
  }

  /** Takes the tab where it stands in front, or goes on with one that is on its way back there. */
  take(window: Size, front: CardFrame): void {
    const back = this.#return
    const rest = back && { ...liftOf(back), isSideways: back.isSideways }
    this.#return = undefined
    this.#drag = new FrontDrag(window, {
      frame: front,
      progress: 0,
      isInFlight: false,
      ...(rest && { rest }),
    })
  }

  /** Takes a tab out of its flight. */
  catch(window: Size, { progress, ...frame }: FlightPoint): void {
    this.#return = undefined
    this.#drag = new FrontDrag(window, { frame, progress, isInFlight: true })
  }

  moveBy(by: Point, neighbours: ReadonlySet<Side>): Side | undefined {
    return this.#drag?.moveBy(by, neighbours)
  }

  /**
   * What the person wants, by how far and how fast the finger has moved; without a speed the finger was taken away.
   * `velocity` is that of the tab, for a flight that goes on from here.
   */
  release(
    neighbours: ReadonlySet<Side>,
    speed?: Point,
  ): { readonly release: Release | 'front'; readonly velocity: readonly number[] } | undefined {
    const drag = this.#drag
    if (!drag) return undefined
    const release = speed ? drag.release(speed, neighbours) : 'back'
    const { lift } = drag
    const before = drag.before(speed ?? still)
    const velocity = velocityBetween(pointOf(before), pointOf(lift), 0.001)
    this.#drag = undefined
    if (release === 'overview') return { release, velocity }
    if (drag.isCaught) return { release: 'front', velocity }
    this.#return = returnFrom(drag, release, speed ?? still)
    return { release, velocity }
  }

  advance(durationMs: number, isAtOnce: boolean): void {
    if (!this.#return) return
    this.#return.elapsedMs += durationMs
    if (isAtOnce || this.#return.spring.isDoneAt(this.#return.elapsedMs)) this.#return = undefined
  }

  end(): void {
    this.#drag = undefined
    this.#return = undefined
  }
}

export function pointOf(lift: Lift): FlightPoint {
  return { ...liftedFrame(lift), progress: lift.progress }
}

function returnFrom(drag: FrontDrag, release: 'back' | Side, speed: Point): Return {
  const { lift, isSideways } = drag
  // The neighbour is the tab in front now, as far away as it is.
  const aside = release === 'back' ? lift.aside : lift.aside + release * strideOf(drag.frame)
  const share = isSideways ? speed.x / -aside : liftVelocity(speed) / -lift.progress
  return {
    from: { ...lift, aside },
    isSideways,
    spring: new PhysicalSpring({
      mass: 1,
      stiffness: 280,
      damping: 34,
      start: 0,
      end: 1,
      velocity: Number.isFinite(share) ? Math.min(Math.max(share, -12), 12) : 0,
      rest: 0.001,
    }),
    elapsedMs: 0,
  }
}

function liftOf({ from, spring, elapsedMs }: Return): Lift {
  const left = 1 - Math.min(Math.max(spring.valueAt(elapsedMs), 0), 1)
  return { ...from, progress: from.progress * left, aside: from.aside * left }
}
