import type { ComponentProps } from 'react'
import styles from './TabClaimRim.module.css'

interface TabClaimRimProps extends ComponentProps<'div'> {
  /** Cool colours go round while somebody works there, warm ones breathe while they wait. Without any it fades out. */
  readonly light: 'working' | 'waiting' | undefined
  readonly isStill?: boolean
}

/** Glows round the tab's card that it lies on. */
export function TabClaimRim({ light, isStill = false, ...rest }: TabClaimRimProps) {
  return (
    <div {...rest} className={styles.rim} data-light={light} data-still={isStill || undefined}>
      <span className={styles.working}>
        <span />
      </span>
      <span className={styles.waiting}>
        <span />
      </span>
    </div>
  )
}
