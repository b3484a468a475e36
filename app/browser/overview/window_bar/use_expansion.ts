import { useEffect } from 'react'
import { type Animated, easeInOutCubic, useAnimatedValue } from '../../../design/motion/motion.ts'

/** Somebody who has just moved to another window may go on at once. */
const patienceMs = 400

/** From 0 to 1 as the bar takes all the room, and back. */
export function useExpansion(isExpanded: boolean): Animated {
  const expansion = useAnimatedValue(0)
  useEffect(() => {
    if (isExpanded) {
      void expansion.animateTo(1, { durationMs: 270 })
      return
    }
    if (expansion.value === 0) return
    const collapse = () => void expansion.animateTo(0, { durationMs: 480, curve: easeInOutCubic })
    const timer = setTimeout(collapse, patienceMs)
    return () => clearTimeout(timer)
  }, [isExpanded, expansion])
  return expansion
}
