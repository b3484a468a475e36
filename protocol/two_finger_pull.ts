export interface Finger {
  readonly id: number
  readonly x: number
  readonly y: number
}

/** How far both fingers have come on average, in pixels downwards. */
export interface PullReport {
  readonly phase: 'start' | 'move' | 'end' | 'cancel'
  readonly distance: number
  readonly pixelsPerSecond: number
}

export const touchPhases = {
  touchstart: 'down',
  touchmove: 'move',
  touchend: 'up',
  touchcancel: 'cancel',
} as const
type TouchPhase = (typeof touchPhases)[keyof typeof touchPhases]

/** One that comes later belongs to something else. */
const secondFingerMs = 100
const slop = 18
const velocityMs = 100

/** Tells two fingers that draw something down from those that scroll, pinch or tap. */
export class TwoFingerPull {
  #phase: 'waiting' | 'pulling' | 'over' = 'waiting'
  #began: readonly Finger[] = []
  #beganAtMs = 0
  #way: readonly { readonly atMs: number; readonly distance: number }[] = []

  /** What lies below is to stay still: an engine that has begun to scroll can't be stopped any more. */
  holds(fingers: readonly Finger[]): boolean {
    if (this.#phase !== 'waiting' || fingers.length !== 2) return this.#phase === 'pulling'
    return fingers.map((finger) => this.#wayOf(finger)).every(({ x, y }) => y > Math.abs(x))
  }

  /** `fingers` are those on the screen after the event. */
  follow(event: TouchPhase, fingers: readonly Finger[], atMs: number): PullReport | undefined {
    if (event === 'down') this.#put(fingers, atMs)
    const report = this.#phase === 'over' ? undefined : this.#react(event, fingers, atMs)
    if (fingers.length === 0) {
      this.#phase = 'waiting'
      this.#began = []
    }
    return report
  }

  /** Somebody else has a use for the fingers. */
  giveUp(): PullReport | undefined {
    const wasPulling = this.#phase === 'pulling'
    this.#phase = 'over'
    return wasPulling ? { phase: 'cancel', distance: 0, pixelsPerSecond: 0 } : undefined
  }

  #put(fingers: readonly Finger[], atMs: number): void {
    if (this.#began.length === 0) this.#beganAtMs = atMs
    const isLate = fingers.length > 1 && atMs - this.#beganAtMs > secondFingerMs
    // A third finger ends a pull under way with this event.
    if (this.#phase === 'waiting' && (isLate || fingers.length > 2)) this.#phase = 'over'
    const known = new Map(this.#began.map((each) => [each.id, each]))
    this.#began = fingers.map((each) => known.get(each.id) ?? each)
  }

  #react(event: TouchPhase, fingers: readonly Finger[], atMs: number): PullReport | undefined {
    if (this.#phase === 'waiting') {
      if (event !== 'move') return undefined
      const judgement = this.#judge(fingers)
      if (judgement === 'over') this.#phase = 'over'
      if (judgement !== 'pull') return undefined
      this.#phase = 'pulling'
      this.#way = []
      return this.#report('start', fingers, atMs)
    }
    if (event === 'move') return this.#report('move', fingers, atMs)
    this.#phase = 'over'
    if (event !== 'up') return { phase: 'cancel', distance: 0, pixelsPerSecond: 0 }
    const last = this.#way.at(-1)
    const first = this.#way.find((each) => atMs - each.atMs < velocityMs)
    const seconds = last && first ? (last.atMs - first.atMs) / 1000 : 0
    const pixelsPerSecond = last && first && seconds > 0 ? (last.distance - first.distance) / seconds : 0
    return { phase: 'end', distance: last?.distance ?? 0, pixelsPerSecond }
  }

  #judge(fingers: readonly Finger[]): 'pull' | 'over' | 'unclear' {
    const ways = fingers.map((finger) => this.#wayOf(finger))
    const [one, other] = fingers
    if (!one || !other) {
      return ways.some(({ x, y }) => Math.hypot(x, y) > slop) ? 'over' : 'unclear'
    }
    const [beganOne, beganOther] = this.#began
    if (!beganOne || !beganOther) return 'over'
    const spread = Math.abs(distanceBetween(one, other) - distanceBetween(beganOne, beganOther))
    if (spread > slop || ways.some(({ x, y }) => y < -slop || Math.abs(x) > slop)) return 'over'
    return ways.every(({ x, y }) => y > slop && y * 0.6 > Math.abs(x)) ? 'pull' : 'unclear'
  }

  #wayOf({ id, x, y }: Finger): { readonly x: number; readonly y: number } {
    const began = this.#began.find((each) => each.id === id) ?? { x, y }
    return { x: x - began.x, y: y - began.y }
  }

  #report(phase: 'start' | 'move', fingers: readonly Finger[], atMs: number): PullReport {
    const sum = fingers.reduce((all, finger) => all + this.#wayOf(finger).y, 0)
    const distance = sum / Math.max(1, fingers.length)
    this.#way = [...this.#way.slice(-20), { atMs, distance }]
    return { phase, distance, pixelsPerSecond: 0 }
  }
}

function distanceBetween(one: Finger, other: Finger): number {
  return Math.hypot(one.x - other.x, one.y - other.y)
}

interface Touched {
  readonly touches: ArrayLike<{
    readonly identifier: number
    readonly screenX: number
    readonly screenY: number
  }>
}

/** Those on the screen after the event. */
export function fingersOf({ touches }: Touched): Finger[] {
  return Array.from(touches, ({ identifier: id, screenX: x, screenY: y }) => ({ id, x, y }))
}
