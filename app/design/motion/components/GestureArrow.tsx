import { ArrowDown, ArrowLeft, ArrowRight, ArrowUp } from 'lucide-react'
import styles from './GestureArrow.module.css'

const icons = { up: ArrowUp, right: ArrowRight, down: ArrowDown, left: ArrowLeft }
type GestureDirection = keyof typeof icons

/** Bobs the way a finger should swipe. */
export function GestureArrow({ direction }: { readonly direction: GestureDirection }) {
  const Icon = icons[direction]
  return (
    <div aria-hidden className={styles.room}>
      <div className={styles.arrow} data-direction={direction} data-testid="feature-guide-gesture-arrow">
        <Icon size={40} />
      </div>
    </div>
  )
}
