import type { CSSProperties } from 'react'
import styles from './WaveBanner.module.css'

interface WaveBannerProps {
  /** From the upper left to the lower right. */
  readonly colours: readonly [string, string]
  readonly className?: string | undefined
}

/** A soft wave between two colours, as a ground for words or in place of a picture. */
export function WaveBanner({ colours: [from, to], className = '' }: WaveBannerProps) {
  return (
    <span
      aria-hidden
      className={`${styles.banner} ${className}`}
      style={{ '--from': from, '--to': to } as CSSProperties}
    >
      <svg aria-hidden viewBox="0 0 100 100" preserveAspectRatio="none">
        <path d="M-10 55C25 -20 35 135 65 48C82 5 100 55 110 20" />
      </svg>
    </span>
  )
}
