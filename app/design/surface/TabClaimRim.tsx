import type { CSSProperties } from 'react'
import { type Animated, useMotionStyle } from '../motion/motion.ts'
import { claimRimLight, type RimStrengths } from './claim_rim_light.ts'
import styles from './TabClaimRim.module.css'

interface TabClaimRimProps {
  /** Runs from 0 to 1 over and over. */
  readonly pulse: Animated
  /** Asked on every frame. */
  readonly strengths: () => RimStrengths
  readonly cornerRadius: number
  readonly emphasised?: boolean
}

/** Glows round a tab that the agent works in; it fills its container, which has to be larger by 10 on every side. */
export function TabClaimRim({ pulse, strengths, cornerRadius, emphasised = false }: TabClaimRimProps) {
  const rim = useMotionStyle([pulse], (phase) => claimRimLight(phase, strengths(), emphasised))
  return (
    <div
      aria-hidden
      ref={rim}
      className={styles.rim}
      style={{ '--corner-radius': `${cornerRadius}px` } as CSSProperties}
    >
      <span />
      <span />
      <span />
    </div>
  )
}
