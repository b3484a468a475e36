import { clamp } from '../../design/motion/interpolate.ts'
import { easeOut } from '../../design/motion/motion.ts'

export interface CapsuleLook {
  readonly opacity: number
  readonly x: number
  readonly y: number
  readonly scale: number
}

export interface CapsuleMotion {
  readonly own: CapsuleLook
  /** The neighbour's, which takes its place. */
  readonly incoming: CapsuleLook
}

const away = { opacity: 0, x: 0, y: 0, scale: 1 }
/** So far up the tab itself is in the finger's hand, and no longer the address. */
const liftAway = 18
const smallest = 0.92

/**
 * The address while a finger moves its tab: sideways it makes room for the neighbour's, upwards it goes after its tab and
 * fades. `aside` and `up` in pixels, `share` of the way to the neighbour.
 */
export function capsuleMotion(
  aside: number,
  up: number,
  { share, windowWidth }: { readonly share: number; readonly windowWidth: number },
): CapsuleMotion {
  if (aside === 0) {
    const lifted = clamp(up / liftAway)
    return { own: { opacity: 1 - lifted, x: 0, y: -0.4 * up, scale: scaled(lifted) }, incoming: away }
  }
  const passed = clamp(share)
  const farthest = 0.45 * windowWidth
  const arrived = easeOut(clamp((passed - 0.42) / 0.58))
  return {
    own: {
      opacity: 1 - easeOut(clamp(passed / 0.55)),
      x: Math.min(Math.max(0.7 * aside, -farthest), farthest),
      y: 0,
      scale: scaled(passed),
    },
    incoming: {
      opacity: arrived,
      x: -Math.sign(aside) * 0.32 * windowWidth * (1 - easeOut(passed)),
      y: 0,
      scale: smallest + (1 - smallest) * passed,
    },
  }
}

function scaled(share: number): number {
  return 1 - (1 - smallest) * share
}
