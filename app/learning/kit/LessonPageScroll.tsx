import type { ReactNode } from 'react'
import { StaggeredEntrance, type StaggerSpec } from '../../design/motion/components/StaggeredEntrance.tsx'
import styles from './LessonPageScroll.module.css'

const entrance: StaggerSpec = { itemDurationMs: 240, staggerMs: 14, offset: 10 }

interface LessonPageScrollProps {
  /** Leaves room for a bar at the bottom. */
  readonly hasWideBottom?: boolean
  readonly children: ReactNode
}

/** A page to read, below the head of its screen; its parts come in one after the other. */
export function LessonPageScroll({ hasWideBottom = false, children }: LessonPageScrollProps) {
  return (
    <div className={styles.scroll} data-wide-bottom={hasWideBottom || undefined}>
      <StaggeredEntrance spec={entrance} className={styles.content}>
        {children}
      </StaggeredEntrance>
    </div>
  )
}
