/** Down is the way further into the page. */
type Direction = -1 | 0 | 1

interface Sample {
  readonly delta: number
  readonly timeMs: number
}

/** Smaller movements are a finger that rests. */
const leastMove = 1.5
/** Only from here on a finger has turned round. */
const turnDistance = 12
const pauseMs = 320
const forgottenMs = 2000

/**
 * Decides from how a page is scrolled whether the bar is in the way: reading on minimizes it, looking back brings it
 * again. A short way counts when it is fast.
 */
export class BarScrollTracker {
  isMinimized = false
  #isTouched = false
  #isHorizontal = false
  #across = 0
  #along = 0
  #direction: Direction = 0
  #travel = 0
  #reverse = 0
  /** How far the page was read on, also with pauses. */
  #readOn = 0
  #readOnAtMs = -Infinity
  #wheelAtMs = -Infinity
  #decidedAtMs = -Infinity
  #restsUntilMs = -Infinity
  #samples: Sample[] = []

  /** The bar is there or away, whatever was tracked. */
  reset(isMinimized: boolean): void {
    this.isMinimized = isMinimized
    this.#readOn = 0
    this.#restsUntilMs = -Infinity
    this.#forgetWay()
  }

  beginTouch(timeMs: number): void {
    this.cancelTouch()
    this.#isTouched = true
    this.#samples = [{ delta: 0, timeMs }]
  }

  /** A second finger has come: what they do is no scrolling. */
  cancelTouch(): void {
    this.#isTouched = this.#isHorizontal = false
    this.#across = this.#along = 0
    this.#restsUntilMs = -Infinity
    this.#forgetWay()
  }

  /** Pixels that the page was moved on, to the right and down. */
  moveTouch(deltaX: number, deltaY: number, timeMs: number): void {
    if (!this.#isTouched) return
    this.#across += Math.abs(deltaX)
    this.#along += Math.abs(deltaY)
    if (!this.#isHorizontal && this.#across > 16 && this.#across > 1.2 * this.#along) {
      this.#isHorizontal = true
      this.#forgetWay()
    }
    if (!this.#isHorizontal && this.#follow(deltaY, timeMs) && timeMs >= this.#restsUntilMs)
      this.#decide(timeMs)
  }

  endTouch(timeMs: number): void {
    if (!this.#isTouched) return
    const wasReadingOn = this.#direction === 1
    if (!this.#isHorizontal && timeMs >= this.#restsUntilMs && this.#isFlick(timeMs)) this.#change(timeMs)
    if (this.isMinimized || !wasReadingOn) this.#readOn = 0
    else this.#readOnAtMs = timeMs
    this.cancelTouch()
  }

  turnWheel(deltaX: number, deltaY: number, timeMs: number): void {
    if (this.#isTouched || Math.abs(deltaX) > 1.2 * Math.abs(deltaY)) return
    if (timeMs - this.#wheelAtMs > 240) this.#forgetWay()
    if (timeMs - this.#wheelAtMs > forgottenMs) this.#readOn = 0
    this.#wheelAtMs = timeMs
    if (this.#follow(deltaY, timeMs) && timeMs - this.#decidedAtMs >= pauseMs) this.#decide(timeMs)
  }

  /** Answers whether it was a movement worth a decision. */
  #follow(delta: number, timeMs: number): boolean {
    const distance = Math.abs(delta)
    if (distance < leastMove) return false
    const direction = delta > 0 ? 1 : -1
    if (this.#direction === 0 || this.#direction === direction) {
      this.#direction = direction
      this.#reverse = Math.max(0, this.#reverse - distance)
      this.#travel += distance
      this.#addSample({ delta, timeMs })
    } else {
      this.#reverse += distance
      if (this.#reverse < turnDistance) return false
      this.#direction = direction
      this.#travel = this.#reverse
      this.#reverse = 0
      this.#samples = [{ delta, timeMs }]
    }
    if (this.#direction === -1) this.#readOn = 0
    else if (!this.isMinimized) {
      if (timeMs - this.#readOnAtMs > forgottenMs) this.#readOn = 0
      this.#readOn += distance
      this.#readOnAtMs = timeMs
    }
    return true
  }

  #decide(timeMs: number): void {
    const isFar = this.isMinimized
      ? this.#direction === -1 && this.#travel >= 240
      : this.#direction === 1 && (this.#travel >= 120 || this.#readOn >= 160)
    if (isFar || this.#isFlick(timeMs)) this.#change(timeMs)
  }

  #isFlick(timeMs: number): boolean {
    const speed = this.#speedAt(timeMs)
    return this.isMinimized
      ? this.#direction === -1 && this.#travel >= 88 && speed <= -1450
      : this.#direction === 1 && this.#travel >= 56 && speed >= 900
  }

  #change(timeMs: number): void {
    this.isMinimized = !this.isMinimized
    this.#decidedAtMs = timeMs
    if (this.#isTouched) this.#restsUntilMs = timeMs + pauseMs
    this.#readOn = 0
    this.#forgetWay()
  }

  #addSample(sample: Sample): void {
    const last = this.#samples.at(-1)
    if (last && sample.timeMs - last.timeMs > 120) this.#samples = []
    this.#samples.push(sample)
    while (this.#samples.length > 2 && sample.timeMs - (this.#samples[1] as Sample).timeMs > 100)
      this.#samples.shift()
  }

  /** In pixels a second; none for a finger that has stopped, or has only begun. */
  #speedAt(timeMs: number): number {
    const [first, ...rest] = this.#samples
    const last = rest.at(-1)
    if (!first || !last || timeMs - last.timeMs > 60 || last.timeMs - first.timeMs < 32) return 0
    const distance = rest.reduce((sum, { delta }) => sum + delta, 0)
    return (distance * 1000) / (last.timeMs - first.timeMs)
  }

  #forgetWay(): void {
    this.#direction = 0
    this.#travel = this.#reverse = 0
    this.#samples = []
  }
}
