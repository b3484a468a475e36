import { useId } from 'react'
import styles from './tile_pictures.module.css'

/** Saved pages on a pile, the first with a star. */
export function BookmarksPicture() {
  const card = useId()
  return (
    <svg aria-hidden className={styles.bookmarks} viewBox="0 0 54 57">
      <linearGradient id={card} x1="0" y1="0" x2="1" y2="1">
        <stop className={styles.cardStart} />
        <stop offset="1" className={styles.cardEnd} />
      </linearGradient>
      <rect x="15" y="3" width="33" height="42" rx="6" className={styles.back} />
      <rect x="10.5" y="7" width="33" height="42" rx="6" className={styles.middle} />
      <rect x="6" y="11" width="33" height="42" rx="6" fill={`url(#${card})`} />
      <path d={star(22.5, 32)} className={styles.star} />
    </svg>
  )
}

/** Ten points, every other one further in. */
function star(x: number, y: number): string {
  const points = Array.from({ length: 10 }, (_, at) => {
    const radius = at % 2 === 0 ? 11 : 5
    const angle = (at / 5 - 0.5) * Math.PI
    return `${(x + radius * Math.cos(angle)).toFixed(2)} ${(y + radius * Math.sin(angle)).toFixed(2)}`
  })
  return `M${points.join('L')}Z`
}
