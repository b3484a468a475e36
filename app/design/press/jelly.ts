/** How far a panel gives under a finger, and how it springs back. Lengths are in pixels. */
export interface PressProfile {
  readonly maxUp: number
  readonly maxDown: number
  readonly maxLeft: number
  readonly maxRight: number
  /** The share of a pull beyond the limit that stretches the panel instead of moving it. */
  readonly stretchShare: number
  /** The period of the spring that brings it back, in seconds. */
  readonly springResponse: number
  readonly springBounce: number
  readonly releaseVelocityFactor: number
}

export const buttonPress: PressProfile = {
  maxUp: 6,
  maxDown: 6,
  maxLeft: 12,
  maxRight: 12,
  stretchShare: 0.45,
  springResponse: 0.35,
  springBounce: 0.35,
  releaseVelocityFactor: 1.2,
}
export const roundButtonPress: PressProfile = { ...buttonPress, maxLeft: 6, maxRight: 6 }
/** For a surface that holds others: dialogs, bars of buttons. */
export const framePress: PressProfile = {
  maxUp: 32,
  maxDown: 8,
  maxLeft: 4,
  maxRight: 4,
  stretchShare: 0.3,
  springResponse: 0.42,
  springBounce: 0.28,
  releaseVelocityFactor: 1,
}

interface AxisPull {
  readonly offset: number
  readonly stretch: number
}

const maxStretch = 0.15

/** Follows the finger at first, then lags behind ever more and stretches. Without a limit it just follows. */
export function pullAlongAxis(pull: number, limit: number, size: number, stretchShare: number): AxisPull {
  const free = 0.6 * limit
  const beyond = Math.abs(pull) - free
  if (limit === 0 || beyond <= 0) return { offset: pull, stretch: 0 }
  const reach = 1.5 * limit
  const overflow = reach * (1 - Math.exp(-beyond / reach))
  return {
    offset: Math.sign(pull) * (free + overflow * (1 - stretchShare)),
    stretch: maxStretch * (1 - Math.exp((-overflow * stretchShare) / size / maxStretch)),
  }
}

interface Jelly {
  readonly translate: string
  readonly scale: string
}

/** The panel's shape for a finger pulled this far; a stretch along one side narrows the other. */
export function jellyFor(
  pullX: number,
  pullY: number,
  size: { readonly width: number; readonly height: number },
  profile: PressProfile,
): Jelly {
  if (pullX === 0 && pullY === 0) return { translate: 'none', scale: 'none' }
  const { maxLeft, maxRight, maxUp, maxDown, stretchShare } = profile
  const x = pullAlongAxis(pullX, pullX > 0 ? maxRight : maxLeft, size.width, stretchShare)
  const y = pullAlongAxis(pullY, pullY > 0 ? maxDown : maxUp, size.height, stretchShare)
  const width = (1 + x.stretch) * (1 - 0.65 * y.stretch)
  const height = (1 + y.stretch) * (1 - 0.65 * x.stretch)
  return { translate: `${x.offset}px ${y.offset}px`, scale: `${width} ${height}` }
}
