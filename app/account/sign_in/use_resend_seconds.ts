import { useEffect, useState } from 'react'

/** How long until another code may be asked for, counted down each second. */
export function useResendSeconds(availableAt: string | undefined): number {
  const [, count] = useState(0)
  const seconds = availableAt ? Math.max(Math.ceil((Date.parse(availableAt) - Date.now()) / 1000), 0) : 0
  const isWaiting = seconds > 0
  useEffect(() => {
    if (!isWaiting) return
    const ticker = setInterval(() => count((ticks) => ticks + 1), 1000)
    return () => clearInterval(ticker)
  }, [isWaiting])
  return seconds
}
