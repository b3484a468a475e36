import { AnimatedValue, MotionSimulation, onEachFrame, reducesMotion } from '../motion/motion.ts'

/** A movement turns round once the finger has come back this far, in extents. */
const turnDistance = 0.05
/** A finger that rests this long no longer pulls. */
const restMs = 150
const collapseSpring = { bounce: 0.28, durationMs: 349 }
const stretchSpring = { bounce: 0.14, durationMs: 262 }

interface Spring {
  readonly bounce: number
  readonly durationMs: number
}

/**
 * Decides from a finger on scrolling content whether the floating bars of a page give way. Going on by `extentPx`
 * hides them, coming back by a little less brings them back, and a flick does either at once.
 */
export class ScrollCollapseController {
  readonly extentPx: number
  /** As drawn: 0 for bars in place, 1 for none. They overshoot and give a little before they go. */
  readonly collapse = new AnimatedValue(0)
  readonly stretch = new AnimatedValue(0)

  #isCollapsed = false
  #isTracking = false
  /** 1 towards hidden bars, -1 towards shown ones. */
  #direction: -1 | 0 | 1 = 0
  #anchor = 0
  #extreme = 0
  #lastPosition = 0
  #lastTimeMs = 0
  #progress = 0
  /** In extents per second, upwards. */
  #velocity = 0
  /** The finger has turned back, or let go too early. */
  #isRetracting = false
  #restedMs = 0
  #collapseVelocity = 0
  #stretchVelocity = 0
  #stopFrames: (() => void) | undefined

  constructor(extentPx = 46) {
    this.extentPx = extentPx
  }

  get isCollapsed(): boolean {
    return this.#isCollapsed
  }

  /** Positions are those of the finger, in pixels from the top. */
  begin(position: number, timeMs: number): void {
    this.#isTracking = true
    this.#direction = 0
    this.#anchor = this.#extreme = this.#lastPosition = position
    this.#lastTimeMs = timeMs
    this.#progress = this.#velocity = this.#restedMs = 0
    this.#isRetracting = false
    this.#start()
  }

  update(position: number, timeMs: number): void {
    const moved = (this.#lastPosition - position) / this.extentPx
    if (!this.#isTracking || moved === 0) return
    const seconds = Math.max(0.001, (timeMs - this.#lastTimeMs) / 1000)
    this.#velocity += (moved / seconds - this.#velocity) * (1 - Math.exp(-seconds / 0.04))
    this.#restedMs = 0
    this.#turn(position)
    this.#progress = Math.max(0, (this.#direction * (this.#anchor - position)) / this.extentPx)
    this.#lastPosition = position
    this.#lastTimeMs = timeMs
    if (this.#progress >= this.#neededProgress) this.#toggle()
    this.#start()
  }

  end(timeMs: number): void {
    if (!this.#isTracking) return
    const sinceMoveSeconds = Math.max(0, timeMs - this.#lastTimeMs) / 1000
    const speed = this.#direction * this.#velocity * Math.exp(-sinceMoveSeconds / 0.06)
    const needed = this.#neededProgress
    const isFlick = speed >= 8 && this.#progress >= 0.15 * needed && this.#progress + 0.12 * speed >= needed
    if (isFlick) this.#toggle()
    this.cancel()
  }

  /** The finger was taken away: nothing more is decided. */
  cancel(): void {
    if (!this.#isTracking) return
    if (this.#pointsAway) this.#isRetracting = true
    this.#isTracking = false
    this.#start()
  }

  /** Brings the bars back without a finger. */
  expand(): void {
    if (!this.#isCollapsed) return
    this.#toggle()
    this.#start()
  }

  dispose(): void {
    this.#stopFrames?.()
    this.#stopFrames = undefined
  }

  get #pointsAway(): boolean {
    return this.#direction === (this.#isCollapsed ? -1 : 1)
  }

  get #neededProgress(): number {
    if (!this.#pointsAway) return Infinity
    return this.#isCollapsed ? 0.65 : 1
  }

  #toggle(): void {
    this.#isCollapsed = !this.#isCollapsed
    this.#isRetracting = false
  }

  #turn(position: number): void {
    const reach = turnDistance * this.extentPx
    if (this.#direction === 0) {
      const pulled = this.#anchor - position
      if (Math.abs(pulled) >= reach) this.#direction = pulled > 0 ? 1 : -1
      return
    }
    const furthest = this.#direction === 1 ? Math.min : Math.max
    this.#extreme = furthest(this.#extreme, position)
    if (Math.abs(position - this.#extreme) < reach) return
    this.#direction = this.#direction === 1 ? -1 : 1
    this.#anchor = this.#extreme
    this.#isRetracting = true
  }

  #start(): void {
    this.#stopFrames ??= onEachFrame((sinceLastFrameMs) => this.#advance(Math.min(sinceLastFrameMs, 1000)))
  }

  #advance(durationMs: number): void {
    const steps = Math.max(1, Math.ceil((durationMs * 120) / 1000))
    const stepMs = durationMs / steps
    let collapse = this.collapse.value
    let stretch = this.stretch.value
    for (let step = 0; step < steps; step++) {
      this.#restedMs += stepMs
      const target = this.#targets(collapse, stretch)
      const nextStretch = swing(stretchSpring, stretch, target.stretch, this.#stretchVelocity, stepMs)
      const nextCollapse = swing(collapseSpring, collapse, target.collapse, this.#collapseVelocity, stepMs)
      stretch = nextStretch.value
      collapse = nextCollapse.value
      this.#stretchVelocity = nextStretch.velocity
      this.#collapseVelocity = nextCollapse.velocity
    }

    const target = this.#targets(collapse, stretch)
    const isClose =
      Math.abs(collapse - target.collapse) < 0.0005 && Math.abs(stretch - target.stretch) < 0.0005
    const isSlow = Math.abs(this.#collapseVelocity) < 0.005 && Math.abs(this.#stretchVelocity) < 0.005
    const isPulling = this.#isTracking && this.#restedMs <= restMs
    const isAtRest = isClose && isSlow && !isPulling
    if (isAtRest || reducesMotion()) {
      collapse = isAtRest ? target.collapse : this.#isCollapsed ? 1 : 0
      stretch = isAtRest ? target.stretch : 0
      this.#collapseVelocity = this.#stretchVelocity = 0
      this.dispose()
    }
    this.stretch.set(stretch)
    this.collapse.set(collapse)
  }

  #targets(collapse: number, stretch: number): { collapse: number; stretch: number } {
    const base = this.#isCollapsed ? 1 : 0
    if (this.#isTracking && this.#restedMs <= restMs && this.#pointsAway) {
      const pulled = smooth(this.#progress / this.#neededProgress)
      return { collapse: base + this.#direction * 0.22 * pulled, stretch: smooth(this.#progress / 0.3) }
    }
    // First they are drawn out, then they go.
    if (this.#isCollapsed && collapse < 0.96) {
      const isStillStretching = stretch < 0.9 && collapse < 0.3
      return { collapse: isStillStretching ? Math.max(collapse, 0.22) : 1, stretch: 1 }
    }
    const isComingBack = !this.#isCollapsed && collapse > 0.06 && !this.#isRetracting
    return { collapse: base, stretch: isComingBack ? 1 : 0 }
  }
}

function swing(spring: Spring, start: number, end: number, velocity: number, elapsedMs: number) {
  const simulation = new MotionSimulation({ ...spring, start, end, velocity })
  return { value: simulation.valueAt(elapsedMs), velocity: simulation.velocityAt(elapsedMs) }
}

/** From 0 to 1 without a corner at either end. */
function smooth(progress: number): number {
  const within = Math.min(Math.max(progress, 0), 1)
  return within * within * (3 - 2 * within)
}
