import { useEffect, useEffectEvent, useRef, useState } from 'react'

interface RowsToComeProps {
  readonly builtCount: number
  readonly count: number
  /** New rows that are still growing leave room for more than there will be. */
  readonly waitMs: number
  readonly onNear: (neededCount: number) => void
}

/** How much of a list is built ahead of the finger. */
const margin = 800

/** Stands at the end of a long list for the rows that aren't built yet, and asks for them before they are seen. */
export function RowsToCome({ builtCount, count, waitMs, onNear }: RowsToComeProps) {
  const room = useRef<HTMLDivElement>(null)
  const [rowHeight, setRowHeight] = useState(56)
  const look = useEffectEvent(
    ({ isIntersecting, boundingClientRect: { top } }: IntersectionObserverEntry) => {
      const listTop = room.current?.parentElement?.getBoundingClientRect().top
      if (!isIntersecting || listTop === undefined) return
      const height = Math.max((top - listTop) / builtCount, 1)
      setRowHeight(height)
      onNear(builtCount + Math.ceil((innerHeight + margin - top) / height))
    },
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: an observer only tells of changes, so each step has its own
  useEffect(() => {
    const observer = new IntersectionObserver(([entry]) => entry && look(entry), {
      scrollMargin: `${margin}px`,
    })
    const start = setTimeout(() => room.current && observer.observe(room.current), waitMs)
    return () => {
      clearTimeout(start)
      observer.disconnect()
    }
  }, [builtCount, waitMs])
  return <div ref={room} style={{ height: (count - builtCount) * rowHeight }} />
}
