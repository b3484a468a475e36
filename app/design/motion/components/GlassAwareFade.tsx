import type { ComponentProps } from 'react'
import { mergeRefs } from 'react-aria/mergeRefs'
import type { Animated } from '../animated_value.ts'
import { type Curve, linear } from '../curves.ts'
import { useMotionStyle } from '../use_motion_style.ts'
import styles from './GlassAwareFade.module.css'

interface GlassAwareFadeProps extends ComponentProps<'div'> {
  readonly opacity: Animated
  readonly curve?: Curve
}

/**
 * Fades its content, glass included: an ordinary opacity around glass takes away the picture behind it, so in the liquid
 * look each glass surface fades by itself.
 */
export function GlassAwareFade({
  opacity,
  curve = linear,
  className = '',
  ref,
  ...rest
}: GlassAwareFadeProps) {
  const fade = useMotionStyle([opacity], (value) => {
    const seen = Math.min(Math.max(curve(value), 0), 1)
    return { '--glass-fade': seen, visibility: seen === 0 ? 'hidden' : '' }
  })
  return (
    <div
      {...rest}
      ref={mergeRefs<HTMLDivElement>(fade, ref)}
      className={`${styles.fade} ${className}`}
      data-glass-fading
    />
  )
}
