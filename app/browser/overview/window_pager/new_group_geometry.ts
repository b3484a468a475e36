import { clamp, mix } from '../../../design/motion/interpolate.ts'
import { easeOutCubic } from '../../../design/motion/motion.ts'
import type { Size } from '../grid_geometry.ts'

/** How much of the place for a new window is seen behind the last one: from 0 to 1. */
export function revealOf(position: number, windowCount: number): number {
  return clamp(position - Math.max(windowCount - 1, 0), 0, 1)
}

interface NewGroupLook {
  readonly scale: number
  readonly radius: number
  /** What has just come into sight is blurred. */
  readonly blur: number
  readonly surfaceOpacity: number
  readonly labelOpacity: number
  readonly shadow: string
}

export function newGroupLook(reveal: number, { width }: Size): NewGroupLook {
  const shadow = [mix(3, 8, reveal), mix(10, 24, reveal)].map((length) => `${length}px`).join(' ')
  return {
    scale: mix(0.65, 0.95, reveal),
    radius: pageRadius(width),
    blur: mix(32, 0, reveal),
    surfaceOpacity: mix(0.18, 0.46, reveal),
    labelOpacity: clamp((reveal - 0.48) / 0.52, 0, 1),
    shadow: `0 ${shadow} rgb(0 0 0 / ${mix(0.06, 0.18, reveal)})`,
  }
}

/** How the last window's page looks while it makes room. */
export function lastPageLook(reveal: number, { width }: Size) {
  const progress = easeOutCubic(reveal)
  const shadow =
    progress === 0 ? 'none' : `0 ${6 * progress}px ${20 * progress}px rgb(0 0 0 / ${0.12 * progress})`
  return { radius: pageRadius(width) * progress, shadow }
}

/** The on-screen keyboard pushes what is in the middle up, as far as it has to be seen. */
export function keyboardLift(keyboardHeight: number): number {
  return -clamp(0.28 * keyboardHeight, 0, 120)
}

function pageRadius(windowWidth: number): number {
  return windowWidth < 600 ? 32 : 40
}
