import { useEffect } from 'react'
import { useAnimatedValue, useMotionStyle } from '../../../design/motion/motion.ts'
import styles from './ReadingProgress.module.css'

/** How far a document is read. It glows while it moves. */
export function ReadingProgress({ fraction }: { readonly fraction: number }) {
  const progress = useAnimatedValue(fraction, { lowerBound: -0.25, upperBound: 1.25 })
  useEffect(() => {
    void progress.springTo(fraction, { bounce: 0.38, durationMs: 550 })
  }, [progress, fraction])
  const bar = useMotionStyle([progress], (value) => ({
    '--progress': Math.min(Math.max(value, 0), 1),
    '--energy': progress.isAnimating ? Math.min(Math.abs(value - fraction) * 6 + 0.25, 1) : 0,
  }))
  return (
    <span ref={bar} className={styles.track}>
      <span className={styles.bar} />
    </span>
  )
}
