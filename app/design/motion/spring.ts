import type { Simulation } from './simulation.ts'

export interface Spring {
  /** How much it overshoots: 0 hardly at all, towards 1 it swings for long. */
  readonly bounce: number
  /** How long one swing takes. */
  readonly durationMs: number
  readonly start: number
  readonly end?: number
  /** At the start, in units per second. */
  readonly velocity?: number
  /** What counts as at rest. For values in pixels, give more than the default of 0.01. */
  readonly restDistance?: number
  /** Without it, a spring that passes its end late enough stops there, however fast it is. */
  readonly restVelocity?: number
  /** The share of the duration that passes before it may rest. */
  readonly minSettleFraction?: number
}

/** A damped spring, described by the two numbers a designer thinks in. */
export class MotionSimulation implements Simulation {
  readonly end: number
  readonly #distance: number
  /** The part of the swing that the initial velocity adds. */
  readonly #sway: number
  readonly #decay: number
  readonly #frequency: number
  readonly #restDistance: number
  readonly #restVelocity: number
  readonly #earliestRestMs: number

  constructor({
    bounce,
    durationMs,
    start,
    end = 1,
    velocity = 0,
    restDistance = 0.01,
    restVelocity = Number.POSITIVE_INFINITY,
    minSettleFraction = 0.6,
  }: Spring) {
    const damping = Math.min(Math.max(1 - bounce, 0.01), 0.99)
    const undampedFrequency = (2 * Math.PI * 1000) / durationMs
    this.end = end
    this.#distance = end - start
    this.#decay = damping * undampedFrequency
    this.#frequency = undampedFrequency * Math.sqrt(1 - damping * damping)
    this.#sway = (this.#decay * this.#distance - velocity) / this.#frequency
    this.#restDistance = restDistance
    this.#restVelocity = restVelocity
    this.#earliestRestMs = durationMs * minSettleFraction
  }

  valueAt(elapsedMs: number): number {
    return this.isDoneAt(elapsedMs) ? this.end : this.#swingAt(elapsedMs / 1000).value
  }

  velocityAt(elapsedMs: number): number {
    return this.isDoneAt(elapsedMs) ? 0 : this.#swingAt(elapsedMs / 1000).velocity
  }

  isDoneAt(elapsedMs: number): boolean {
    if (elapsedMs < this.#earliestRestMs) return false
    const { value, velocity } = this.#swingAt(elapsedMs / 1000)
    return Math.abs(value - this.end) < this.#restDistance && Math.abs(velocity) < this.#restVelocity
  }

  #swingAt(seconds: number): { value: number; velocity: number } {
    const fading = Math.exp(-this.#decay * seconds)
    const cos = Math.cos(this.#frequency * seconds)
    const sin = Math.sin(this.#frequency * seconds)
    const alongCos = this.#sway * this.#frequency - this.#decay * this.#distance
    const alongSin = -this.#distance * this.#frequency - this.#decay * this.#sway
    return {
      value: this.end - fading * (this.#distance * cos + this.#sway * sin),
      velocity: -fading * (alongCos * cos + alongSin * sin),
    }
  }
}
