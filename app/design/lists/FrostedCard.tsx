import type { ComponentProps } from 'react'
import { GlassDecoratedBox } from '../surface/GlassDecoratedBox.tsx'

interface FrostedBackdropProps extends ComponentProps<'div'> {
  /** In pixels. */
  readonly blur?: number
}

/** Blurs what lies behind it, but not while this part of the window moves. */
export function FrostedBackdrop({ blur = 10, ...rest }: FrostedBackdropProps) {
  return <GlassDecoratedBox {...rest} clip={false} glassColour="transparent" backdropFilter={frost(blur)} />
}

interface FrostedCardProps extends ComponentProps<'div'> {
  readonly cornerRadius?: number
  readonly padding?: number | string
}

/** A raised card with a hint of what lies behind it, for a scene that is shown rather than used. */
export function FrostedCard({ cornerRadius = 28, padding = 0, style, ...rest }: FrostedCardProps) {
  return (
    <GlassDecoratedBox
      {...rest}
      cornerRadius={cornerRadius}
      fillColour="light-dark(rgb(255 255 255 / 98%), rgb(15 16 24 / 92%))"
      borderColour="light-dark(rgb(255 255 255 / 80%), rgb(255 255 255 / 20%))"
      borderWidth={0.8}
      shadow="0 12px 24px light-dark(rgb(0 0 0 / 10%), rgb(0 0 0 / 40%)), 0 4px 8px light-dark(rgb(0 0 0 / 5%), rgb(0 0 0 / 30%))"
      glassColour="transparent"
      backdropFilter={frost(30)}
      style={{ padding, ...style }}
    />
  )
}

function frost(pixels: number): string {
  return `blur(calc(${pixels}px * var(--glass-depth)))`
}
