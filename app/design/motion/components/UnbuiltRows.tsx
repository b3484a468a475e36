import { useEffect, useEffectEvent, useRef } from 'react'

interface UnbuiltRowsProps {
  readonly height: number
  /** What is built beside it. After every change it looks again whether that is enough. */
  readonly built: string
  /** New rows that are still growing leave room for more than there will be. */
  readonly waitMs: number
  readonly onNear: (room: HTMLElement) => void
}

/** How much of a list is built ahead of the finger. */
export const builtAhead = 800

/** Keeps the room of rows that aren't built, and asks for them before they would be seen. */
export function UnbuiltRows({ height, built, waitMs, onNear }: UnbuiltRowsProps) {
  const room = useRef<HTMLDivElement>(null)
  const look = useEffectEvent(() => room.current && onNear(room.current))
  // biome-ignore lint/correctness/useExhaustiveDependencies: an observer only tells of changes, so each step has its own
  useEffect(() => {
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && look(), {
      scrollMargin: `${builtAhead}px`,
    })
    const start = setTimeout(() => room.current && observer.observe(room.current), waitMs)
    return () => {
      clearTimeout(start)
      observer.disconnect()
    }
  }, [built, waitMs])
  return <div ref={room} aria-hidden style={{ height }} />
}
