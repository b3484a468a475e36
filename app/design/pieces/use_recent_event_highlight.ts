import { useEffect, useState } from 'react'

const highlightMs = 2000

/** True for two seconds after the event, given by its time in milliseconds since 1970. */
export function useRecentEventHighlight(eventTimeMs: number | undefined): boolean {
  const [endedEventTimeMs, setEndedEventTimeMs] = useState<number>()
  const remainingMs = eventTimeMs === undefined ? -1 : eventTimeMs + highlightMs - Date.now()
  const isHighlighted = remainingMs >= 0 && endedEventTimeMs !== eventTimeMs
  useEffect(() => {
    const remainingMs = eventTimeMs === undefined ? -1 : eventTimeMs + highlightMs - Date.now()
    if (remainingMs < 0) return
    const timer = setTimeout(() => setEndedEventTimeMs(eventTimeMs), remainingMs)
    return () => clearTimeout(timer)
  }, [eventTimeMs])
  return isHighlighted
}
