import { AnimatedValue, linear, PhysicalSpring } from '../../../design/motion/motion.ts'
import { leaves, returnVelocity, throwTarget, throwVelocity } from './card_swipe.ts'

/** How a card is drawn, beside lying in its place. */
export interface CardLook {
  /** In pixels, to the right. */
  readonly offset: number
  readonly scale: number
  readonly opacity: number
}

interface CardSituation {
  /** Where the card stands in the window, and how wide that is. */
  readonly measure: () => { readonly left: number; readonly width: number; readonly windowWidth: number }
  /** Otherwise a finger does not get it out of the window; a throw is a wish all the same. */
  readonly canLeave: () => boolean
  readonly onHeldBack: () => void
  /** A finger has thrown it away: it flies out of the window now. */
  readonly onThrown: () => void
  /** It is out of sight and does not come back by itself. */
  readonly onGone: () => void
  /** While it moves, it lies above its neighbours. */
  readonly onMoving: (isMoving: boolean) => void
}

const leavingMs = 230
const lifting = { mass: 1.1, stiffness: 150, damping: 22 }
const returning = { mass: 1, stiffness: 320, damping: 28, rest: 0.5 }
const flying = { mass: 1, stiffness: 220, damping: 19, rest: 0.5 }

/** Moves one card: it follows a finger sideways, returns or flies away, leaves when its tab closes, and arrives. */
export class CardMotion {
  /** In pixels, to the right. */
  readonly offset = new AnimatedValue(0)
  /** From lying in its place to lifted by a finger. */
  readonly lift = new AnimatedValue(0)
  /** From here to gone. */
  readonly exit = new AnimatedValue(0)
  readonly entrance: AnimatedValue
  readonly #situation: CardSituation
  #phase: 'resting' | 'dragging' | 'flying' | 'gone' = 'resting'
  #leaving: Promise<boolean> | undefined

  constructor(situation: CardSituation, { isNew }: { readonly isNew: boolean }) {
    this.#situation = situation
    this.entrance = new AnimatedValue(isNew ? 0 : 1)
    this.offset.subscribe(() => this.#watchEdges())
  }

  get canMove(): boolean {
    return !this.#leaving && (this.#phase === 'resting' || this.#phase === 'dragging')
  }

  /** Everything that changes its look. */
  get sources() {
    return [this.offset, this.lift, this.exit, this.entrance] as const
  }

  get look(): CardLook {
    const [exit, entrance] = [this.exit.value, this.entrance.value]
    return {
      offset: this.offset.value,
      scale: (1 + 0.065 * this.lift.value) * (1 - 0.18 * exit) * (0.82 + 0.18 * entrance),
      opacity: (1 - exit) * entrance,
    }
  }

  arrive(): void {
    if (this.entrance.value < 1) void this.entrance.animateTo(1, { durationMs: leavingMs, curve: linear })
  }

  startDrag(): void {
    if (!this.canMove) return
    this.#phase = 'dragging'
    this.offset.stop()
    this.#lift(1)
    this.#situation.onMoving(true)
  }

  dragBy(pixels: number): void {
    if (this.#phase !== 'dragging') return
    const moved = this.offset.value + pixels
    const farthest = this.#situation.canLeave() ? Infinity : this.#situation.measure().width * 0.55
    this.offset.set(Math.min(Math.max(moved, -farthest), farthest))
  }

  release(pixelsPerSecond: number): void {
    if (this.#phase !== 'dragging') return
    this.#lift(0, Math.abs(pixelsPerSecond) * 0.0022)
    const { width, windowWidth } = this.#situation.measure()
    const offset = this.offset.value
    const isThrown = leaves({ offset, pixelsPerSecond, width })
    if (!isThrown || !this.#situation.canLeave()) {
      this.#return(returnVelocity(pixelsPerSecond))
      if (isThrown) this.#situation.onHeldBack()
      return
    }
    this.#phase = 'flying'
    this.#situation.onThrown()
    const end = throwTarget({ offset, pixelsPerSecond, width, windowWidth })
    const velocity = throwVelocity(pixelsPerSecond)
    this.offset.follow(new PhysicalSpring({ ...flying, start: offset, end, velocity }), (hasArrived) => {
      if (hasArrived) this.#flownAway()
    })
  }

  cancel(): void {
    if (this.#phase !== 'dragging') return
    this.#lift(0)
    this.#return(0)
  }

  /** Fades away where it is. Ends when it can't be seen any more. */
  leave(): Promise<boolean> {
    if (!this.#leaving) {
      this.offset.stop()
      this.lift.set(0)
      this.#leaving = this.exit.animateTo(1, { durationMs: leavingMs, curve: linear })
    }
    return this.#leaving
  }

  /** The tab stays after all. */
  comeBack(): void {
    this.#leaving = undefined
    this.#phase = 'resting'
    this.exit.set(0)
    this.offset.set(0)
    this.entrance.set(0)
    this.arrive()
  }

  stop(): void {
    for (const value of this.sources) value.stop()
  }

  #lift(end: number, velocity = 0): void {
    this.lift.follow(new PhysicalSpring({ ...lifting, start: this.lift.value, end, velocity }))
  }

  #return(velocity: number): void {
    this.#phase = 'resting'
    const spring = new PhysicalSpring({ ...returning, start: this.offset.value, end: 0, velocity })
    this.offset.follow(spring, (hasArrived) => {
      if (hasArrived) this.#situation.onMoving(false)
    })
  }

  /** Whatever the spring still has to do, nobody sees it. */
  #watchEdges(): void {
    if (this.#phase !== 'flying') return
    const { left, width, windowWidth } = this.#situation.measure()
    const at = left + this.offset.value
    if (at >= windowWidth || at + width <= 0) this.#flownAway()
  }

  #flownAway(): void {
    if (this.#phase !== 'flying') return
    this.#phase = 'gone'
    this.offset.stop()
    this.#situation.onMoving(false)
    this.#situation.onGone()
  }
}
