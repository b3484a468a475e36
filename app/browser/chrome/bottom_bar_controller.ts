import { atom } from 'jotai'
import { AnimatedValue, MotionSimulation, PhysicalSpring } from '../../design/motion/motion.ts'
import { store } from '../../platform/store.ts'
import { BarScrollTracker } from './bar_scroll_tracker.ts'

/** Somebody else needs the place of the whole bar, or of the buttons in it. */
export type BrowserBottomBarSuppression = 'bar' | 'controls'
export type BottomBarPhase = 'expanded' | 'minimized' | 'changing'
/** `popIn` comes from nowhere, as after another bar that stood there. */
export type BottomBarTransition = 'animated' | 'instant' | 'popIn'

export interface BottomBarState {
  readonly phase: BottomBarPhase
  /** Whether a finger or wheel moves it. */
  readonly isDragging: boolean
  /** What the person's scrolling has decided. */
  readonly minimizedByScroll: boolean
  readonly suppressions: ReadonlySet<BrowserBottomBarSuppression>
}

/** How far a page is scrolled while the bar goes all the way with it, at most this much in one step. */
const followDistance = 180
const mostAtOnce = 0.05
/** Until a wheel counts as let go. */
const wheelRestMs = 120
const forgottenSpeedMs = 240
const flick = 11 / 3

/**
 * How far the phone's bar has given way to the page: 0 for the whole bar, 1 for its small strip. It follows the page as
 * that is scrolled, and comes to rest at one of its ends: where the person's reading has sent it, or else at the near one.
 */
export class BottomBarController {
  readonly progress = new AnimatedValue(0, { lowerBound: 0, upperBound: 1 })
  readonly #state = atom<BottomBarState>({
    phase: 'expanded',
    isDragging: false,
    minimizedByScroll: false,
    suppressions: new Set<BrowserBottomBarSuppression>(),
  })
  readonly stateProvider = atom((get) => get(this.#state))
  readonly #suppressions = new Map<object, BrowserBottomBarSuppression>()
  readonly #tracker = new BarScrollTracker()
  readonly #fingers = new Map<number, { readonly x: number; readonly y: number }>()
  #pending = 0
  /** In pixels a second, smoothed. */
  #speed = 0
  #movedAtMs = -Infinity
  /** Where it rested last. */
  #wasMinimized = false
  #release: ReturnType<typeof setTimeout> | undefined

  constructor() {
    this.progress.subscribe((progress) => {
      const phase = progress <= 0.0001 ? 'expanded' : progress >= 0.9999 ? 'minimized' : 'changing'
      this.#update({ phase })
    })
  }

  get state(): BottomBarState {
    return store.get(this.#state)
  }

  /** Brings the bar to one of its ends, whatever the person was doing. */
  settle(phase: 'expanded' | 'minimized', transition: BottomBarTransition = 'animated'): void {
    const end = phase === 'minimized' ? 1 : 0
    this.#stopFollowing()
    this.#tracker.reset(phase === 'minimized')
    this.#wasMinimized = phase === 'minimized'
    if (transition === 'animated') this.#animateTo(end, this.progress.value <= end ? 4.2 : -4.2)
    else if (transition === 'instant') this.progress.set(end)
    else {
      this.progress.set(1)
      this.progress.follow(
        new MotionSimulation({ bounce: 0.34, durationMs: 520, start: 1, end, velocity: -5 }),
      )
    }
    this.#update({ minimizedByScroll: this.#tracker.isMinimized })
  }

  /** Until the answer is called. */
  suppress(kind: BrowserBottomBarSuppression): () => void {
    const holder = {}
    this.#suppressions.set(holder, kind)
    this.#update({ suppressions: new Set(this.#suppressions.values()) })
    return () => {
      if (this.#suppressions.delete(holder))
        this.#update({ suppressions: new Set(this.#suppressions.values()) })
    }
  }

  // How the person scrolls the page above.

  press(id: number, x: number, y: number, timeMs: number): void {
    this.#fingers.set(id, { x, y })
    if (this.#fingers.size === 1) this.#tracker.beginTouch(timeMs)
    else this.#tracker.cancelTouch()
    this.#pending = this.#speed = 0
    clearTimeout(this.#release)
    if (!this.progress.isAnimating) return
    this.progress.stop()
    this.#update({ isDragging: true })
  }

  move(id: number, x: number, y: number, timeMs: number): void {
    const before = this.#fingers.get(id)
    if (!before) return
    this.#fingers.set(id, { x, y })
    if (this.#fingers.size > 1) return
    this.#follow(before.y - y, timeMs)
    this.#tracker.moveTouch(before.x - x, before.y - y, timeMs)
    this.#tellDecision()
  }

  lift(id: number, timeMs: number): void {
    if (!this.#fingers.delete(id) || this.#fingers.size > 0) return
    this.#tracker.endTouch(timeMs)
    this.#letGo(timeMs)
  }

  turnWheel(deltaX: number, deltaY: number, timeMs: number): void {
    if (deltaY === 0 || this.#fingers.size > 0) return
    this.#follow(deltaY, timeMs)
    clearTimeout(this.#release)
    this.#release = setTimeout(() => this.#letGo(performance.now()), wheelRestMs)
    this.#tracker.turnWheel(deltaX, deltaY, timeMs)
    this.#tellDecision()
  }

  #follow(delta: number, timeMs: number): void {
    this.#pending += delta
    if (Math.abs(this.#pending) < 0.75) return
    const moved = this.#pending
    this.#pending = 0
    this.#update({ isDragging: true })
    const sinceMs = timeMs - this.#movedAtMs
    const speed = sinceMs > 0 && sinceMs <= 120 ? (moved * 1000) / sinceMs : moved * 260
    this.#speed = this.#speed === 0 ? speed : 0.32 * this.#speed + 0.68 * speed
    this.#movedAtMs = timeMs
    const step = Math.min(Math.max(moved / followDistance, -mostAtOnce), mostAtOnce)
    this.progress.set(this.progress.value + step)
  }

  #letGo(timeMs: number): void {
    if (!this.state.isDragging) return
    const speed = timeMs - this.#movedAtMs > forgottenSpeedMs ? 0 : this.#speed / 240
    const velocity = Math.min(Math.max(speed, -18), 18)
    const isFlick = Math.abs(velocity) >= flick
    const near = (isFlick ? velocity > 0 : this.progress.value >= 0.6) ? 1 : 0
    const hasDecided = this.#tracker.isMinimized !== this.#wasMinimized
    this.#stopFollowing()
    if (!hasDecided && this.#tracker.isMinimized !== (near === 1)) this.#tracker.reset(near === 1)
    this.#tellDecision()
    this.#wasMinimized = this.#tracker.isMinimized
    this.#animateTo(this.#tracker.isMinimized ? 1 : 0, velocity)
  }

  #stopFollowing(): void {
    clearTimeout(this.#release)
    this.#update({ isDragging: false })
    this.#pending = this.#speed = 0
  }

  #animateTo(end: number, velocity: number): void {
    const { value: start } = this.progress
    this.progress.follow(
      new PhysicalSpring({ mass: 0.85, stiffness: 300, damping: 40, start, end, velocity }),
    )
  }

  #tellDecision(): void {
    this.#update({ minimizedByScroll: this.#tracker.isMinimized })
  }

  #update(changes: Partial<BottomBarState>): void {
    const { state } = this
    const names = Object.keys(changes) as (keyof BottomBarState)[]
    if (names.some((name) => state[name] !== changes[name])) store.set(this.#state, { ...state, ...changes })
  }
}

/** The bar of the browser's window. */
export const bottomBar = new BottomBarController()
export const browserWorkspaceBottomBarControllerProvider = bottomBar.stateProvider
