import { clamp } from '../motion/interpolate.ts'

interface BarShape {
  readonly opacity: number
  readonly scaleX: number
  readonly scaleY: number
  readonly shiftY: number
}

/** How a floating bar looks while it gives way: it is drawn out, shrinks, sinks and fades. */
export function collapsedShape(collapse: number, stretch: number, extentPx: number): BarShape {
  const scale = clamp(1 - 0.5 * collapse, 0.5, 1.06)
  const drawn = clamp(stretch, -0.12, 1.15)
  return {
    opacity: collapsedOpacity(collapse),
    scaleX: scale * (1 - 0.048 * drawn),
    scaleY: scale * (1 + 0.052 * drawn),
    // The two factors keep the bar's lower edge where the finger pulls it.
    shiftY: extentPx * ((1 - scale) * 1.2437 - scale * 0.2405 * drawn),
  }
}

export function collapsedOpacity(collapse: number): number {
  return clamp(1 - collapse, 0, 1) ** 1.8
}
