import { useLayoutEffect } from 'react'
import type { Animated } from './animated_value.ts'
import { linear } from './curves.ts'
import { useAnimatedValue } from './use_animated_value.ts'

interface FlagTiming {
  /** From one end to the other; a turn on the way takes the part that is left. */
  readonly durationMs: number
  readonly offDurationMs?: number
  /** Comes from 0 when it is on from the start. */
  readonly entersFromOff?: boolean
}

/** 1 while the flag is on, 0 while it is off. Between them it moves evenly: the style puts it through a curve. */
export function useFlagMotion(
  isOn: boolean,
  { durationMs, offDurationMs = durationMs, entersFromOff = false }: FlagTiming,
): Animated {
  const motion = useAnimatedValue(isOn && !entersFromOff ? 1 : 0)
  const wholeWayMs = isOn ? durationMs : offDurationMs
  useLayoutEffect(() => {
    const end = isOn ? 1 : 0
    void motion.animateTo(end, { durationMs: wholeWayMs * Math.abs(end - motion.value), curve: linear })
  }, [motion, isOn, wholeWayMs])
  return motion
}
