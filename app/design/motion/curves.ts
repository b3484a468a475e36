/** From progress 0..1 to a value that starts at 0 and ends at 1; it may leave that range between. */
export type Curve = (progress: number) => number

/** The same curve for a frame loop and, as `css`, for transitions and animations of the browser. */
export interface BezierCurve extends Curve {
  readonly css: string
}

export const linear: BezierCurve = Object.assign((progress: number) => progress, { css: 'linear' })
export const easeIn = cubicBezier(0.42, 0, 1, 1)
export const easeOut = cubicBezier(0, 0, 0.58, 1)
export const easeOutCubic = cubicBezier(0.215, 0.61, 0.355, 1)
export const easeInOutCubic = cubicBezier(0.645, 0.045, 0.355, 1)
/** Draws back a little before it leaves. */
export const easeInBack = cubicBezier(0.6, -0.28, 0.735, 0.045)
/** Passes the end a little and comes back. */
export const easeOutBack = cubicBezier(0.175, 0.885, 0.32, 1.275)

export function cubicBezier(x1: number, y1: number, x2: number, y2: number): BezierCurve {
  const curve = (progress: number) => {
    if (progress <= 0) return 0
    if (progress >= 1) return 1
    return coordinate(y1, y2, parameterAt(progress))
  }
  // x grows with the parameter all the way, so halving always finds it.
  const parameterAt = (x: number) => {
    let low = 0
    let high = 1
    for (let halvings = 0; halvings < 30; halvings++) {
      const middle = (low + high) / 2
      if (coordinate(x1, x2, middle) < x) low = middle
      else high = middle
    }
    return (low + high) / 2
  }
  return Object.assign(curve, { css: `cubic-bezier(${x1}, ${y1}, ${x2}, ${y2})` })
}

function coordinate(first: number, second: number, t: number): number {
  const rest = 1 - t
  return 3 * rest * rest * t * first + 3 * rest * t * t * second + t * t * t
}
