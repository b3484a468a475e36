import { type Curve, easeOutCubic } from './curves.ts'
import { onEachFrame } from './frame_loop.ts'
import { reducesMotion } from './reduced_motion.ts'
import { type Simulation, TimedSimulation } from './simulation.ts'
import { MotionSimulation, type Spring } from './spring.ts'

/** A number that moves, and that styles can follow. */
export interface Animated {
  readonly value: number
  subscribe(listener: (value: number) => void): () => void
}

interface Bounds {
  readonly lowerBound?: number
  readonly upperBound?: number
}

/**
 * One number that a finger or an animation moves. A new movement takes over from the one under way, by default with
 * its speed.
 */
export class AnimatedValue implements Animated {
  readonly #listeners = new Set<(value: number) => void>()
  readonly #lowerBound: number
  readonly #upperBound: number
  #value: number
  #velocity = 0
  #interrupt: (() => void) | undefined

  constructor(start: number, { lowerBound = -Infinity, upperBound = Infinity }: Bounds = {}) {
    this.#value = start
    this.#lowerBound = lowerBound
    this.#upperBound = upperBound
  }

  get value(): number {
    return this.#value
  }

  /** Units per second; 0 while nothing moves it but a finger. */
  get velocity(): number {
    return this.#velocity
  }

  get isAnimating(): boolean {
    return this.#interrupt !== undefined
  }

  subscribe(listener: (value: number) => void): () => void {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  /** Puts it there at once: what a finger does on every move. */
  set(value: number): void {
    this.stop()
    this.#show(value, 0)
  }

  /** True once it has arrived; false when something else took over, so nothing may be closed then. */
  springTo(end: number, spring: Omit<Spring, 'start' | 'end'>): Promise<boolean> {
    const simulation = new MotionSimulation({ velocity: this.#velocity, ...spring, start: this.#value, end })
    return new Promise((ended) => this.follow(simulation, ended))
  }

  /** True once it has arrived; false when something else took over. */
  animateTo(end: number, timing: { durationMs: number; curve?: Curve }): Promise<boolean> {
    const simulation = new TimedSimulation({ curve: easeOutCubic, ...timing, start: this.#value, end })
    return new Promise((ended) => this.follow(simulation, ended))
  }

  /** Moves along the simulation; `ended` hears in the same frame whether it arrived. */
  follow(simulation: Simulation, ended: (arrived: boolean) => void = () => {}): void {
    this.stop()
    const arrive = () => {
      this.#interrupt = undefined
      this.#show(simulation.end, 0)
      ended(true)
    }
    if (reducesMotion() || simulation.isDoneAt(0)) {
      arrive()
      return
    }

    let elapsedMs = 0
    const leaveLoop = onEachFrame((sinceLastFrameMs) => {
      elapsedMs += sinceLastFrameMs
      if (simulation.isDoneAt(elapsedMs) || reducesMotion()) {
        leaveLoop()
        arrive()
      } else {
        this.#show(simulation.valueAt(elapsedMs), simulation.velocityAt(elapsedMs))
      }
    })
    this.#interrupt = () => {
      leaveLoop()
      ended(false)
    }
    this.#show(simulation.valueAt(0), simulation.velocityAt(0))
  }

  /** Leaves it where it is. */
  stop(): void {
    const interrupt = this.#interrupt
    this.#interrupt = undefined
    this.#velocity = 0
    interrupt?.()
  }

  #show(value: number, velocity: number): void {
    const within = Math.min(Math.max(value, this.#lowerBound), this.#upperBound)
    this.#velocity = velocity
    if (within === this.#value) return
    this.#value = within
    for (const listener of [...this.#listeners]) listener(within)
  }
}
