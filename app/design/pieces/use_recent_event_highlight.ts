import { useEffect, useState } from 'react'

const highlightMs = 2000

/** True for two seconds after the event, given by its time in milliseconds since 1970. */
export function useRecentEventHighlight(eventTimeMs: number | undefined): boolean {
  const [endedEventTimeMs, setEndedEventTimeMs] = useState<number>()
  const remainingMs = eventTimeMs === undefined ? -1 : eventTimeMs + highlightMs - Date.now()
  const isHighlighted = remainingMs >= 0 && endedEventTimeMs !== eventTimeMs
  useEffect(() => {
    if (eventTimeMs === undefined) return
    const timer = setTimeout(
      () => setEndedEventTimeMs(eventTimeMs),
      Math.max(eventTimeMs + highlightMs - Date.now(), 0),
    )
    return () => clearTimeout(timer)
  }, [eventTimeMs])
  return isHighlighted
}
