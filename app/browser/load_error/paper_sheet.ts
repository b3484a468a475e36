import { easeOutCubic } from '../../design/motion/curves.ts'

export interface Point {
  readonly x: number
  readonly y: number
}

export const columns = 50
export const rows = 40
const pointCount = columns * rows

const stepMs = 16.667
const mostStepsAtOnce = 4
const settleMs = 700
const damping = 0.98
const gravity = 0.5
const reach = 100
const linkStiffness = 0.55
const diagonalStiffness = 0.11

/**
 * A sheet that hangs from its top edge and can be pulled: points joined by links, moved in fixed steps. Let go, it
 * swings back. Places are in pixels from its top left corner at rest.
 */
export class PaperSheet {
  /** x and y of each point, row by row. */
  readonly positions = new Float32Array(pointCount * 2)
  /** How bright each point is; 1 on the flat sheet. */
  readonly shades = new Float32Array(pointCount).fill(1)
  readonly #previous = new Float32Array(pointCount * 2)
  readonly #rest = new Float32Array(pointCount * 2)
  readonly #shadeWeights = new Float32Array(pointCount)
  #width = 1
  #height = 1
  #target: Point | undefined
  #lastPointer: Point | undefined
  #settlesFrom: Float32Array | undefined
  #elapsedMs = 0

  get isIdle(): boolean {
    return !this.#target && !this.#settlesFrom
  }

  get isHeld(): boolean {
    return this.#target !== undefined
  }

  /** Answers whether the size is another one; the sheet is flat then. */
  resize(width: number, height: number): boolean {
    if (Math.abs(width - this.#width) < 0.5 && Math.abs(height - this.#height) < 0.5) return false
    this.#width = width
    this.#height = height
    for (let row = 0; row < rows; row++) {
      for (let column = 0; column < columns; column++) {
        const at = (row * columns + column) * 2
        this.#rest[at] = column * this.#spacingX
        this.#rest[at + 1] = row * this.#spacingY
      }
    }
    this.#flatten()
    return true
  }

  canGrab({ x, y }: Point): boolean {
    return x >= -reach && y >= -reach && x <= this.#width + reach && y <= this.#height + reach
  }

  grab(place: Point): void {
    this.#settlesFrom = undefined
    this.#elapsedMs = 0
    this.#target = this.#lastPointer = place
    this.#previous.set(this.positions)
  }

  pullTo(place: Point): void {
    if (this.#target && this.canGrab(place)) this.#target = place
  }

  letGo(): void {
    if (!this.#target) return
    this.#target = this.#lastPointer = undefined
    this.#elapsedMs = 0
    this.#settlesFrom = this.positions.slice()
  }

  tick(sinceLastMs: number): void {
    if (sinceLastMs <= 0) return
    if (this.#target) this.#follow(this.#target, sinceLastMs)
    else if (this.#settlesFrom) this.#settle(this.#settlesFrom, sinceLastMs)
  }

  get #spacingX(): number {
    return this.#width / (columns - 1)
  }

  get #spacingY(): number {
    return this.#height / (rows - 1)
  }

  #follow(target: Point, sinceLastMs: number): void {
    this.#elapsedMs += sinceLastMs
    const due = Math.floor(this.#elapsedMs / stepMs)
    this.#elapsedMs -= due * stepMs
    const steps = Math.min(due, mostStepsAtOnce)
    const start = this.#lastPointer ?? target
    for (let step = 1; step <= steps; step++) {
      const share = step / steps
      this.#step({
        x: start.x + (target.x - start.x) * share,
        y: start.y + (target.y - start.y) * share,
      })
    }
  }

  #settle(from: Float32Array, sinceLastMs: number): void {
    this.#elapsedMs += sinceLastMs
    if (this.#elapsedMs >= settleMs) {
      this.#flatten()
      return
    }
    const share = easeOutCubic(this.#elapsedMs / settleMs)
    for (let at = 0; at < from.length; at++) {
      const start = from[at] as number
      this.positions[at] = start + ((this.#rest[at] as number) - start) * share
    }
    this.#previous.set(this.positions)
    this.#shade()
  }

  #flatten(): void {
    this.#target = this.#lastPointer = this.#settlesFrom = undefined
    this.#elapsedMs = 0
    this.positions.set(this.#rest)
    this.#previous.set(this.#rest)
    this.shades.fill(1)
  }

  #step(pointer: Point): void {
    const speed = this.#fall()
    this.#pull(pointer)
    this.#lastPointer = pointer
    const passes = speed > 1.5 ? 6 : speed > 0.4 ? 4 : 3
    for (let pass = 0; pass < passes; pass++) this.#relax(passes > 3 && pass < passes / 2)
    this.#shade()
  }

  /** Answers the speed of the fastest point. */
  #fall(): number {
    const { positions } = this
    const farthest = 2 * Math.min(this.#spacingX, this.#spacingY)
    let fastest = 0
    for (let at = columns * 2; at < positions.length; at += 2) {
      const x = positions[at] as number
      const y = positions[at + 1] as number
      const byX = (x - (this.#previous[at] as number)) * damping
      const byY = (y - (this.#previous[at + 1] as number)) * damping
      this.#previous[at] = x
      this.#previous[at + 1] = y
      positions[at] = x + clamp(byX, farthest)
      positions[at + 1] = y + clamp(byY + gravity, farthest)
      fastest = Math.max(fastest, byX * byX + byY * byY)
    }
    return Math.sqrt(fastest)
  }

  #pull(pointer: Point): void {
    const { positions } = this
    const byX = pointer.x - (this.#lastPointer?.x ?? pointer.x)
    const byY = pointer.y - (this.#lastPointer?.y ?? pointer.y)
    const isFlick = Math.abs(byX) > 2 || Math.abs(byY) > 2
    const drag = (Math.abs(byX) + Math.abs(byY)) * 0.06 * 1.5
    for (let at = columns * 2; at < positions.length; at += 2) {
      const toX = pointer.x - (positions[at] as number)
      const toY = pointer.y - (positions[at + 1] as number)
      const distance = Math.hypot(toX, toY)
      if (distance <= 0.01 || distance >= reach) continue
      const strength = (1 - (distance / reach) ** 2) * 0.8 * 8
      const flickX = isFlick ? clamp(byX * strength * drag, 1.5 * this.#spacingX) : 0
      const flickY = isFlick ? clamp(byY * strength * drag, 1.5 * this.#spacingY) : 0
      positions[at] = (positions[at] as number) + (toX / distance) * strength + flickX
      positions[at + 1] = (positions[at + 1] as number) + (toY / distance) * strength + flickY
    }
  }

  #relax(withDiagonals: boolean): void {
    for (let row = 1; row < rows; row++) {
      for (let column = 1; column < columns; column++) {
        const point = row * columns + column
        this.#link(point - 1, point, this.#spacingX, linkStiffness)
      }
    }
    for (let point = columns; point < pointCount; point++) {
      this.#link(point - columns, point, this.#spacingY, linkStiffness)
    }
    if (!withDiagonals) return
    const diagonal = Math.hypot(this.#spacingX, this.#spacingY)
    for (let row = 1; row < rows; row++) {
      for (let column = 1; column < columns; column++) {
        const point = row * columns + column
        this.#link(point - columns - 1, point, diagonal, diagonalStiffness)
        this.#link(point - columns, point - 1, diagonal, diagonalStiffness)
      }
    }
  }

  /** Brings two points closer to their distance at rest. The top row hangs fast. */
  #link(first: number, second: number, length: number, stiffness: number): void {
    const { positions } = this
    const [a, b] = [first * 2, second * 2]
    const x = (positions[b] as number) - (positions[a] as number)
    const y = (positions[b + 1] as number) - (positions[a + 1] as number)
    const distance = Math.max(Math.sqrt(x * x + y * y), 0.0001)
    const share = ((distance - length) / distance) * stiffness
    const isPinned = first < columns
    if (!isPinned) {
      positions[a] = (positions[a] as number) + x * share * 0.5
      positions[a + 1] = (positions[a + 1] as number) + y * share * 0.5
    }
    const own = isPinned ? share : share * 0.5
    positions[b] = (positions[b] as number) - x * own
    positions[b + 1] = (positions[b + 1] as number) - y * own
  }

  /** What shows its back is darker, and what leans towards the light a little brighter. */
  #shade(): void {
    const { positions, shades } = this
    shades.fill(0)
    this.#shadeWeights.fill(0)
    for (let at = 0; at < triangles.length; at += 3) {
      const corners = [triangles[at], triangles[at + 1], triangles[at + 2]] as [number, number, number]
      const [a, b, c] = corners
      const x = positions[a * 2] as number
      const y = positions[a * 2 + 1] as number
      const facing =
        ((positions[b * 2] as number) - x) * ((positions[c * 2 + 1] as number) - y) -
        ((positions[b * 2 + 1] as number) - y) * ((positions[c * 2] as number) - x)
      const weight = Math.max(Math.abs(facing), 0.001)
      for (const corner of corners) {
        shades[corner] = (shades[corner] as number) + weight * (facing < 0 ? 0.55 : 1)
        this.#shadeWeights[corner] = (this.#shadeWeights[corner] as number) + weight
      }
    }
    for (let point = 0; point < pointCount; point++) {
      const [x, y] = [point * 2, point * 2 + 1]
      const leaning =
        (12 * ((positions[x] as number) - (this.#rest[x] as number))) / this.#width -
        (14 * ((positions[y] as number) - (this.#rest[y] as number))) / this.#height
      const light = 1 + 0.2 * Math.min(Math.max(leaning, -0.22), 0.3)
      shades[point] = ((shades[point] as number) / (this.#shadeWeights[point] as number)) * light
    }
  }
}

function clamp(value: number, farthest: number): number {
  return Math.min(Math.max(value, -farthest), farthest)
}

/** Two for each cell between four points, as indices of points. */
export const triangles = new Uint16Array(
  Array.from({ length: (rows - 1) * columns }, (_, point) => {
    if (point % columns === columns - 1) return []
    const below = point + columns
    return [point, point + 1, below + 1, point, below + 1, below]
  }).flat(),
)
