import type { ComponentProps, CSSProperties } from 'react'
import { mergeRefs } from 'react-aria/mergeRefs'
import { useMotionStyle } from '../motion/motion.ts'
import styles from './IndicatorRow.module.css'
import type { IndicatorMotion } from './indicator_motion.ts'

interface IndicatorRowProps extends ComponentProps<'div'> {
  readonly motion: IndicatorMotion
  readonly count: number
  /** Pixels between two places. */
  readonly gap?: number
  readonly indicatorKey: string
}

/**
 * Places of equal width with a mark that glides below the chosen one. Whatever lies in the row can follow it by
 * `--place`.
 */
export function IndicatorRow({
  motion,
  count,
  gap = 0,
  indicatorKey,
  ref,
  className = '',
  style,
  children,
  ...rest
}: IndicatorRowProps) {
  const follow = useMotionStyle([motion.place, motion.runner], (place) => ({
    '--place': Math.min(Math.max(place, 0), count - 1),
    '--stretch': Math.min(Math.abs(motion.runner.velocity) * 0.03, 0.22),
  }))
  return (
    <div
      {...rest}
      ref={mergeRefs<HTMLDivElement>(follow, ref)}
      className={`${styles.row} ${className}`}
      style={{ '--count': count, '--gap': `${gap}px`, ...style } as CSSProperties}
    >
      <span aria-hidden className={styles.indicator} data-testid={indicatorKey} />
      {children}
      <span aria-hidden className={styles.lens} data-testid={`${indicatorKey}-lens`} />
    </div>
  )
}
