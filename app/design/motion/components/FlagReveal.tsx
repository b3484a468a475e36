import { type ReactNode, useLayoutEffect } from 'react'
import { useAnimatedValue, useWhile } from '../use_animated_value.ts'
import { useMotionStyle } from '../use_motion_style.ts'
import styles from './FlagReveal.module.css'

interface FlagRevealProps {
  readonly visible: boolean
  readonly children: ReactNode
}

/** Springs open and shut, as a warning or a further field under a form's row does. */
export function FlagReveal({ visible, children }: FlagRevealProps) {
  const reveal = useAnimatedValue(visible ? 1 : 0)
  const isWhole = useWhile(reveal, (value) => value === 1)
  const space = useMotionStyle([reveal], (value) => ({ '--revealed': Math.min(Math.max(value, 0), 1) }))
  useLayoutEffect(() => {
    const end = visible ? 1 : 0
    if (reveal.value !== end) void reveal.springTo(end, { bounce: 0.18, durationMs: 500 })
  }, [reveal, visible])
  return (
    <div ref={space} className={isWhole ? undefined : styles.space} inert={!visible}>
      <div className={isWhole ? undefined : styles.content}>{children}</div>
    </div>
  )
}
