import { useEffect, useEffectEvent, useRef } from 'react'

const asksAheadPixels = 800

/** Below a list that may go on. With each new end it has a new key: an observer only tells of changes. */
export function ListEnd({ onNear }: { readonly onNear: () => void }) {
  const end = useRef<HTMLDivElement>(null)
  const ask = useEffectEvent(onNear)
  useEffect(() => {
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && ask(), {
      scrollMargin: `${asksAheadPixels}px`,
    })
    if (end.current) observer.observe(end.current)
    return () => observer.disconnect()
  }, [])
  return <div ref={end} aria-hidden style={{ height: 1 }} />
}
