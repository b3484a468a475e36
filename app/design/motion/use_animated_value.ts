import { useEffect, useState, useSyncExternalStore } from 'react'
import { type Animated, AnimatedValue } from './animated_value.ts'

/** A value that lives with the component: whoever waits for its movement hears `false` when the component goes. */
export function useAnimatedValue(
  start: number,
  bounds?: ConstructorParameters<typeof AnimatedValue>[1],
): AnimatedValue {
  const [value] = useState(() => new AnimatedValue(start, bounds))
  useEffect(() => () => value.stop(), [value])
  return value
}

/** Renders anew only when the answer changes, not on every frame: `useWhile(opening, (open) => open > 0)`. */
export function useWhile<Answer extends boolean | number | string>(
  source: Animated,
  ask: (value: number) => Answer,
): Answer {
  const read = () => ask(source.value)
  return useSyncExternalStore((listener) => source.subscribe(listener), read, read)
}
