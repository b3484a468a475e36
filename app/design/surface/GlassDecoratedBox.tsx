import type { ComponentProps } from 'react'
import { type BoxLook, glassBox } from './glass_box.ts'

interface GlassDecoratedBoxProps extends BoxLook, ComponentProps<'div'> {
  /** Cuts the content off at the corners. Turn it off where something has to reach out of the box. */
  readonly clip?: boolean
}

/**
 * A box that is painted as described in the classic style and turns to glass in the liquid one. Let its content
 * scroll, never the box itself: the glass would scroll away.
 */
export function GlassDecoratedBox({
  fillColour,
  gradient,
  borderColour,
  borderWidth,
  cornerRadius,
  shadow,
  glassColour,
  backdropFilter,
  clip = true,
  className = '',
  style,
  ...rest
}: GlassDecoratedBoxProps) {
  const look = { fillColour, gradient, borderColour, borderWidth, cornerRadius, shadow, glassColour }
  const box = glassBox({ ...look, backdropFilter })
  return (
    <div
      {...rest}
      className={`${box.className} ${className}`}
      style={{ ...box.style, ...(clip && { overflow: 'clip' }), ...style }}
    />
  )
}
