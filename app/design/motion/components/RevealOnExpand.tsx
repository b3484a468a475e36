import type { ReactNode } from 'react'
import type { Animated } from '../animated_value.ts'
import { cubicBezier } from '../curves.ts'
import { useWhile } from '../use_animated_value.ts'
import { useFlagMotion } from '../use_flag_motion.ts'
import { useMotionStyle } from '../use_motion_style.ts'
import styles from './RevealOnExpand.module.css'

const durationMs = 380
const curve = cubicBezier(0.22, 1, 0.36, 1)

interface RevealOnExpandProps {
  readonly isOpen: boolean
  readonly children: ReactNode
}

/** Grows from its top edge while it fades in, and goes the same way. Closed, there is nothing. */
export function RevealOnExpand({ isOpen, children }: RevealOnExpandProps) {
  const reveal = useFlagMotion(isOpen, { durationMs })
  const isSeen = useWhile(reveal, (value) => value > 0)
  return isOpen || isSeen ? (
    <Growing reveal={reveal} rises={false} isReachable={isOpen}>
      {children}
    </Growing>
  ) : undefined
}

interface SlideRevealProps {
  /** Otherwise it is there from the start. */
  readonly plays: boolean
  readonly children: ReactNode
}

/** What comes into a list while somebody looks: it makes room for itself and rises into its place. */
export function SlideReveal({ plays, children }: SlideRevealProps) {
  const reveal = useFlagMotion(true, { durationMs, entersFromOff: plays })
  return (
    <Growing reveal={reveal} rises isReachable>
      {children}
    </Growing>
  )
}

interface GrowingProps {
  readonly reveal: Animated
  readonly rises: boolean
  readonly isReachable: boolean
  readonly children: ReactNode
}

function Growing({ reveal, rises, isReachable, children }: GrowingProps) {
  const isWhole = useWhile(reveal, (value) => value === 1)
  const style = useMotionStyle([reveal], (value) => {
    const shown = curve(value)
    const translate = rises && value < 1 ? `0 ${8 * (1 - shown)}px` : ''
    return { '--revealed': shown, opacity: shown, translate }
  })
  return (
    <div ref={style} className={isWhole ? undefined : styles.growing} inert={!isReachable}>
      {children}
    </div>
  )
}
