import type { ComponentProps } from 'react'
import { GlassPanel } from '../press/GlassPanel.tsx'
import { framePress } from '../press/jelly.ts'
import { GlassDecoratedBox } from './GlassDecoratedBox.tsx'

interface GlassSurfaceProps extends ComponentProps<'div'> {
  /** A panel that turns to glass and gives under the finger, instead of a plain rounded surface. */
  readonly glass?: boolean
  readonly colour?: string | undefined
  readonly cornerRadius?: number
  readonly padding?: number | string
}

/** The frame of dialogs, popovers and floating cards. */
export function GlassSurface({
  glass = false,
  colour = 'var(--raised-surface)',
  cornerRadius = 12,
  padding = 0,
  style,
  ...rest
}: GlassSurfaceProps) {
  const look = { fillColour: colour, borderColour: 'var(--rim-overlay)', cornerRadius }
  if (glass) return <GlassPanel {...rest} {...look} profile={framePress} style={{ padding, ...style }} />
  return <GlassDecoratedBox {...rest} {...look} glassColour="transparent" style={{ padding, ...style }} />
}
