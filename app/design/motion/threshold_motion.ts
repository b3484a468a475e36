import { type Animated, AnimatedValue } from './animated_value.ts'
import { type Curve, easeOutCubic } from './curves.ts'
import { type Simulation, TimedSimulation } from './simulation.ts'
import { MotionSimulation } from './spring.ts'

export interface ThresholdTransition {
  /** Above 0 it springs, else it follows the curve. */
  readonly bounce: number
  readonly curve: Curve
  readonly durationMs: number
}

type TransitionTable = { readonly [fromTo: `${number} -> ${number}`]: ThresholdTransition }
type SimulationFactory = (start: number, end: number, velocity: number) => Simulation

interface ThresholdMotion {
  /** One between each pair of neighbouring rest values. */
  readonly thresholds: readonly number[]
  /** `'0 -> 1'` and so on, both ways between neighbours. */
  readonly transitions: TransitionTable
  readonly targetValues?: readonly number[]
  readonly initialIndex?: number
  readonly simulationFactory?: SimulationFactory
  readonly lowerBound?: number
  readonly upperBound?: number
}

/**
 * One value that rests at one of a few places. A gesture between 0 and 1 sends it on to the neighbour whose threshold
 * it passes; a tap settles it there directly.
 */
export class ThresholdMotionController implements Animated {
  readonly #motion: AnimatedValue
  readonly #listeners = new Set<(value: number) => void>()
  readonly #targetValues: readonly number[]
  readonly #thresholds: readonly number[]
  readonly #transitions: TransitionTable
  readonly #simulationFactory: SimulationFactory | undefined
  #currentIndex: number
  #inTransition = false
  #gesture: { readonly value: number; readonly velocity: number } | undefined
  #disposed = false

  constructor(options: ThresholdMotion) {
    const { targetValues = [0, 1], initialIndex = 0, lowerBound = -0.2, upperBound = 1.35 } = options
    checkMotion({ ...options, targetValues, initialIndex, lowerBound, upperBound })
    this.#targetValues = [...targetValues]
    this.#thresholds = [...options.thresholds]
    this.#transitions = { ...options.transitions }
    this.#simulationFactory = options.simulationFactory
    this.#currentIndex = initialIndex
    this.#motion = new AnimatedValue(this.#targetValues[initialIndex] as number, { lowerBound, upperBound })
    this.#motion.subscribe(() => this.#notify())
  }

  get value(): number {
    return this.#motion.value
  }

  /** Units per second. */
  get velocity(): number {
    return this.#motion.velocity
  }

  /** The state reached, or on the way to. */
  get currentIndex(): number {
    return this.#currentIndex
  }

  get inTransition(): boolean {
    return this.#inTransition
  }

  /** Hears every new value, and when a transition starts or ends. */
  subscribe(listener: (value: number) => void): () => void {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  /** Goes to a neighbouring state, whatever a gesture said before. */
  settleTo(index: number, velocity = 0): void {
    this.#checkInUse()
    const last = this.#targetValues.length - 1
    if (!(index >= 0 && index <= last)) throw new RangeError(`index: ${index} is not in 0..${last}`)
    if (Math.abs(index - this.#currentIndex) > 1) {
      throw new RangeError(`index: ${index}: ThresholdMotionController only settles across adjacent states.`)
    }
    // Kept, it would move a surface that a tap has closed open again.
    this.#gesture = undefined
    if (index !== this.#currentIndex) this.jumpToTransition(index, velocity)
  }

  /** Takes the gesture's progress, 0 to 1. One state at a time: the rest follows as each transition ends. */
  jumpTo(value: number, velocity = 0): void {
    this.#checkInUse()
    if (!(value >= 0 && value <= 1)) {
      throw new RangeError('value: Gesture value must be finite and normalized to [0, 1].')
    }
    if (!Number.isFinite(velocity)) throw new RangeError('velocity: Gesture velocity must be finite.')
    this.#gesture = { value, velocity }
    this.targetForValue({ inclusive: true, value, velocity })
  }

  /** Starts towards the neighbour whose threshold the value has passed, if any. */
  targetForValue(gesture: { inclusive: boolean; value: number; velocity: number }): void {
    const { inclusive, value, velocity } = gesture
    const above = this.#thresholds[this.#currentIndex]
    const below = this.#thresholds[this.#currentIndex - 1]
    if (above !== undefined && (value > above || (inclusive && value === above))) {
      this.jumpToTransition(this.#currentIndex + 1, velocity)
    } else if (below !== undefined && (value < below || (inclusive && value === below))) {
      this.jumpToTransition(this.#currentIndex - 1, velocity)
    }
  }

  jumpToTransition(targetIndex: number, velocity: number): void {
    const transition = this.#transitions[`${this.#currentIndex} -> ${targetIndex}`]
    if (!transition) throw new Error(missingTransition(this.#currentIndex, targetIndex))
    this.#currentIndex = targetIndex
    this.#inTransition = true
    this.#motion.follow(this.#simulationOf(transition, velocity), (arrived) => {
      if (arrived) this.#complete()
    })
    this.#notify()
  }

  dispose(): void {
    this.#disposed = true
    this.#motion.stop()
    this.#listeners.clear()
  }

  #simulationOf({ bounce, curve, durationMs }: ThresholdTransition, velocity: number): Simulation {
    const start = this.value
    const end = this.#targetValues[this.#currentIndex] as number
    if (this.#simulationFactory) return this.#simulationFactory(start, end, velocity)
    if (bounce > 0) return new MotionSimulation({ bounce, durationMs, start, end, velocity })
    return new TimedSimulation({ start, end, durationMs, curve })
  }

  #complete(): void {
    this.#inTransition = false
    this.#notify()
    if (this.#gesture && !this.#inTransition) this.targetForValue({ inclusive: false, ...this.#gesture })
  }

  #notify(): void {
    for (const listener of [...this.#listeners]) listener(this.value)
  }

  #checkInUse(): void {
    if (this.#disposed) throw new Error('ThresholdMotionController has been disposed.')
  }
}

interface TwoStateSpring {
  readonly startValue: number
  readonly threshold: number
  readonly forwardDurationMs: number
  readonly reverseDurationMs: number
  readonly forwardBounce?: number
  readonly reverseBounce?: number
}

/** Between 0 and 1, at rest on the side of the threshold where the start value lies. */
export function createTwoStateSpringMotion(spring: TwoStateSpring): ThresholdMotionController {
  const { startValue, threshold, forwardDurationMs, reverseDurationMs } = spring
  const { forwardBounce = 0, reverseBounce = 0 } = spring
  return new ThresholdMotionController({
    thresholds: [threshold],
    transitions: {
      '0 -> 1': { bounce: forwardBounce, curve: easeOutCubic, durationMs: forwardDurationMs },
      '1 -> 0': { bounce: reverseBounce, curve: easeOutCubic, durationMs: reverseDurationMs },
    },
    initialIndex: startValue >= threshold ? 1 : 0,
  })
}

function missingTransition(from: number, to: number): string {
  return `Missing threshold motion transition ${from} -> ${to}.`
}

function checkMotion(motion: Omit<Required<ThresholdMotion>, 'simulationFactory'>): void {
  const { targetValues, thresholds, transitions, initialIndex, lowerBound, upperBound } = motion
  const check = (holds: boolean, failure: string) => {
    if (!holds) throw new RangeError(failure)
  }
  const last = targetValues.length - 1
  check(last >= 1, 'targetValues: At least two target values are required.')
  check(thresholds.length === last, 'thresholds: Threshold count must equal targetValues.length - 1.')
  check(initialIndex >= 0 && initialIndex <= last, `initialIndex: ${initialIndex} is not in 0..${last}`)
  check(
    Number.isFinite(lowerBound) && Number.isFinite(upperBound) && lowerBound < upperBound,
    'Animation bounds must be finite with lowerBound < upperBound.',
  )
  targetValues.forEach((value, index) => {
    check(
      value >= lowerBound && value <= upperBound,
      'targetValues: Every target value must be finite and within animation bounds.',
    )
    check(
      index === 0 || value > (targetValues[index - 1] as number),
      'targetValues: Target values must be strictly increasing.',
    )
  })
  thresholds.forEach((threshold, index) => {
    check(
      threshold > (targetValues[index] as number) && threshold < (targetValues[index + 1] as number),
      'thresholds: Each threshold must be finite and sit between adjacent target values.',
    )
  })
  for (let index = 0; index < last; index++) {
    checkTransition(transitions, index, index + 1, check)
    checkTransition(transitions, index + 1, index, check)
  }
}

function checkTransition(
  transitions: TransitionTable,
  from: number,
  to: number,
  check: (holds: boolean, failure: string) => void,
): void {
  const transition = transitions[`${from} -> ${to}`]
  if (!transition) throw new RangeError(`transitions: ${missingTransition(from, to)}`)
  const { bounce, curve, durationMs } = transition
  check(durationMs >= 0.001, 'transitions: Transition duration must be greater than zero.')
  check(bounce >= 0 && bounce < 1, 'transitions: Transition bounce must be finite and in [0, 1).')
  check(
    bounce > 0 || (Math.abs(curve(0)) <= 1e-6 && Math.abs(curve(1) - 1) <= 1e-6),
    'transitions: Transition curves must satisfy f(0) = 0 and f(1) = 1.',
  )
}
