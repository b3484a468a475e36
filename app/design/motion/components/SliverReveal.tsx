import type { ReactNode } from 'react'
import { easeOutCubic } from '../curves.ts'
import { useWhile } from '../use_animated_value.ts'
import { useFlagMotion } from '../use_flag_motion.ts'
import { useMotionStyle } from '../use_motion_style.ts'
import styles from './SliverReveal.module.css'

interface SliverRevealProps {
  readonly isOpen: boolean
  readonly durationMs?: number
  readonly children: ReactNode
}

/** A section that grows open and shrinks shut. Closed, it isn't built at all. */
export function SliverReveal({ isOpen, durationMs = 260, children }: SliverRevealProps) {
  const reveal = useFlagMotion(isOpen, { durationMs })
  const isSeen = useWhile(reveal, (value) => value > 0)
  const isWhole = useWhile(reveal, (value) => value === 1)
  const section = useMotionStyle([reveal], (value) => ({ '--revealed': easeOutCubic(value) }))
  if (!isOpen && !isSeen) return null
  return (
    <div ref={section} className={isWhole ? undefined : styles.moving} inert={!isWhole}>
      {children}
    </div>
  )
}
