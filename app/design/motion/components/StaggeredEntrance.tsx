import { type ComponentProps, useLayoutEffect, useRef } from 'react'
import { playAnimation } from '../play_animation.ts'

export interface StaggerSpec {
  readonly enabled?: boolean
  readonly itemDurationMs: number
  /** Between the starts of two neighbours. */
  readonly staggerMs: number
  /** How far below its place each one starts, in pixels. */
  readonly offset?: number
  readonly initialDelayMs?: number
}

interface StaggeredEntranceProps extends ComponentProps<'div'> {
  readonly spec: StaggerSpec
}

/** Its children come in one after the other when it is first shown. Those added later are simply there. */
export function StaggeredEntrance({ spec, ...rest }: StaggeredEntranceProps) {
  const column = useRef<HTMLDivElement>(null)
  const { enabled = true, itemDurationMs, staggerMs, offset = 0, initialDelayMs = 0 } = spec
  // biome-ignore lint/correctness/useExhaustiveDependencies: it plays once, whatever changes later
  useLayoutEffect(() => {
    if (!enabled) return
    const start = { opacity: 0, translate: `0 ${offset}px`, pointerEvents: 'none', offset: 0 }
    Array.from(column.current?.children ?? []).forEach((child, index) => {
      const delayMs = initialDelayMs + index * staggerMs
      void playAnimation(child, [start], { durationMs: itemDurationMs, delayMs })
    })
  }, [enabled])
  return <div {...rest} ref={column} />
}
