import type { CSSProperties } from 'react'
import styles from './RadialGlowBackground.module.css'

export interface RadialGlowSpot {
  /** The centre: −1 is the left or top edge of the scene, 1 the right or bottom one; beyond is fine. */
  readonly alignment: readonly [x: number, y: number]
  /** As a part of the scene's shorter side, or of its width. */
  readonly radiusFactor: number
  readonly relativeToWidth?: boolean
  readonly centerColor: string
  readonly middleColor?: string
  readonly middleStop?: number
  readonly edgeColor: string
}

interface RadialGlowBackgroundProps {
  readonly baseColor: string
  readonly glows: readonly RadialGlowSpot[]
  /** Lays the glows out over a larger scene, of which this view shows the part that begins at `origin`. */
  readonly sceneSize?: { readonly width: number; readonly height: number } | undefined
  readonly origin?: { readonly x: number; readonly y: number } | undefined
  /** Left unpainted: a card lies there. */
  readonly hole?: { readonly x: number; readonly y: number; readonly width: number; readonly height: number }
}

/** A page background with soft lights. It fills its container, behind whatever else is in it. */
export function RadialGlowBackground({
  baseColor,
  glows,
  sceneSize,
  origin = { x: 0, y: 0 },
  hole,
}: RadialGlowBackgroundProps) {
  const scene: CSSProperties = {
    width: sceneSize?.width ?? '100%',
    height: sceneSize?.height ?? '100%',
    left: -origin.x,
    top: -origin.y,
  }
  // The last glow lies on top, in CSS the first.
  const backgroundImage = glows.map(glowGradient).reverse().join(', ')
  return (
    <div
      aria-hidden
      className={styles.background}
      style={{ background: baseColor, ...(hole && { clipPath: around(hole) }) }}
    >
      <div className={styles.scene} style={scene}>
        <div className={styles.glows} style={{ backgroundImage }} />
      </div>
    </div>
  )
}

function glowGradient(glow: RadialGlowSpot): string {
  const [x, y] = glow.alignment
  const radius = `${glow.radiusFactor * 100}${glow.relativeToWidth ? 'cqw' : 'cqmin'}`
  const middle = glow.middleColor ? `, ${glow.middleColor} ${(glow.middleStop ?? 1) * 100}%` : ''
  const centre = `${(x + 1) * 50}% ${(y + 1) * 50}%`
  return `radial-gradient(circle ${radius} at ${centre}, ${glow.centerColor}${middle}, ${glow.edgeColor})`
}

function around({ x, y, width, height }: NonNullable<RadialGlowBackgroundProps['hole']>): string {
  if (width <= 0 || height <= 0) return 'none'
  const corners = [
    [x, y],
    [x + width, y],
    [x + width, y + height],
    [x, y + height],
    [x, y],
  ]
  const inner = corners.map(([left, top]) => `${left}px ${top}px`).join(', ')
  return `polygon(evenodd, 0 0, 100% 0, 100% 100%, 0 100%, 0 0, ${inner})`
}
