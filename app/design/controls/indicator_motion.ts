import { useLayoutEffect } from 'react'
import { type Animated, type AnimatedValue, useAnimatedValue } from '../motion/motion.ts'
import { isLiquidGlass } from './is_liquid_glass.ts'

const snappy = { bounce: 0.14, durationMs: 150, restDistance: 0.002 }
const settling = { bounce: 0.15, durationMs: 350, restDistance: 0.002 }

/** Where the mark of a row of choices is: 0 on the first, 1 on the second, between them on its way. */
export interface IndicatorMotion {
  readonly place: Animated
  /** Moves along, and so knows how fast it is. */
  readonly runner: AnimatedValue
  /** Comes after a finger. */
  follow(place: number): void
  /** Goes to the selected place. */
  settle(): void
}

/** Follows the selection or, where there is one, the position of a pager. */
export function useIndicatorMotion(selectedIndex: number, position?: Animated): IndicatorMotion {
  const runner = useAnimatedValue(position?.value ?? selectedIndex)
  const settle = () => {
    if (runner.value === selectedIndex) runner.stop()
    else if (isLiquidGlass()) void runner.springTo(selectedIndex, settling)
    else void runner.animateTo(selectedIndex, { durationMs: 260 })
  }
  const follow = (place: number) => void runner.springTo(place, snappy)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another selection sets it off
  useLayoutEffect(() => {
    if (!position) settle()
  }, [selectedIndex, position])
  // biome-ignore lint/correctness/useExhaustiveDependencies: it follows the position alone
  useLayoutEffect(() => position?.subscribe((place) => isLiquidGlass() && follow(place)), [position])
  return { place: position ?? runner, runner, follow, settle }
}
