import type { HTMLAttributes } from 'react'
import styles from './ShimmerProgressBar.module.css'

interface ShimmerProgressBarProps extends HTMLAttributes<HTMLElement> {
  /** From 0 to 1. */
  readonly progress: number
  /** Something is under way: a light runs over what is done. */
  readonly isRunning?: boolean
}

/** A thin line that fills up. */
export function ShimmerProgressBar({
  progress,
  isRunning = true,
  className = '',
  ...rest
}: ShimmerProgressBarProps) {
  return (
    <span {...rest} className={`${styles.track} ${className}`} data-running={isRunning}>
      <span className={styles.done} style={{ translate: `${(progress - 1) * 100}%` }} />
    </span>
  )
}
