import { PhysicalSpring } from '../../design/motion/motion.ts'
import type { Size } from '../overview/grid_geometry.ts'
import { liftDistance, type Point } from './card_frame.ts'

/** How gestures feel on windows of one shape. */
export interface GestureProfile {
  /** From here on a lifted page is on its way to the overview, and from `isThere` on it would stay. */
  readonly isLeaving: number
  readonly isThere: number
  /** How far, and how much further than upwards, a finger goes sideways to pass to the neighbour. */
  readonly sideSlop: number
  readonly sideDominance: number
  /** Let go this far away, the neighbour takes the place. */
  readonly changeDistance: number
}

const portraitPhone: GestureProfile = {
  isLeaving: 0.6,
  isThere: 0.8,
  sideSlop: 24,
  sideDominance: 1.45,
  changeDistance: 64,
}
const landscapePhone: GestureProfile = {
  isLeaving: 0.42,
  isThere: 0.62,
  sideSlop: 14,
  sideDominance: 1.7,
  changeDistance: 72,
}
const expandedCanvas: GestureProfile = {
  isLeaving: 0.46,
  isThere: 0.64,
  sideSlop: 16,
  sideDominance: 1.85,
  changeDistance: 88,
}

export function gestureProfileOf({ width, height }: Size): GestureProfile {
  if (width / Math.max(height, 1) >= 1.2) return landscapePhone
  return Math.min(width, height) >= 680 ? expandedCanvas : portraitPhone
}

/** Beyond half its size a page follows ever less. */
export function liftProgress(wanted: number, { height }: Size, fromProgress = 0): number {
  if (wanted <= 1) return Math.max(wanted, 0)
  const beyond = wanted - 1
  const most = Math.max(1, fromProgress + (0.45 * height - 112) / liftDistance)
  return Math.min(1 + (0.9 * beyond) / (beyond + 0.9), most)
}

/** In units of progress per second, upwards. */
export function liftVelocity({ y }: Point): number {
  return Math.min(Math.max(-y / liftDistance, -8), 8)
}

const flick = 880 / liftDistance

/** Where a page goes that is let go with this speed: into its card, or back to the front. */
export function opensOverview(progress: number, velocity: Point, profile: GestureProfile): boolean {
  const speed = liftVelocity(velocity)
  if (speed >= flick) return true
  if (progress <= 0 || speed <= -flick) return false
  if (progress >= profile.isLeaving && projected(progress, speed, 1) >= profile.isThere) return true
  return progress >= profile.isThere && projected(progress, speed, 0) >= profile.isThere
}

/** Where a spring to this end would have taken it a moment later. */
function projected(start: number, velocity: number, end: number): number {
  const spring = new PhysicalSpring({ mass: 1, stiffness: 320, damping: 30, start, velocity, end })
  return Math.min(Math.max(spring.valueAt(280), 0), 1)
}
