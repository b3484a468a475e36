import { useId } from 'react'
import styles from './GuestAvatar.module.css'

const petals = [0, 45, 90, 135]

/** A flower, for somebody who has no picture yet. */
export function GuestAvatar() {
  const ground = useId()
  return (
    <svg aria-hidden className={styles.avatar} viewBox="0 0 58 58" data-testid="account-pass-guest-avatar">
      <linearGradient id={ground} x1="0" y1="0" x2="1" y2="1">
        <stop stopColor="#f8e5b8" />
        <stop offset="0.5" stopColor="#e1c8d3" />
        <stop offset="1" stopColor="#d8cae8" />
      </linearGradient>
      <rect width="58" height="58" rx="21" fill={`url(#${ground})`} />
      <g className={styles.petals}>
        {petals.map((angle) => (
          <ellipse key={angle} rx="9.28" ry="20.88" transform={`rotate(${angle})`} />
        ))}
      </g>
      <circle cx="29" cy="29" r="5.22" fill="#fffbf4" />
    </svg>
  )
}
