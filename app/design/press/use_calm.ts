import { useEffect, useState } from 'react'

const calmAfterMs = 600

/**
 * False for what has only just appeared. A press that was on its way to something else must not decide anything there.
 */
export function useCalm(): boolean {
  const [isCalm, setCalm] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setCalm(true), calmAfterMs)
    return () => clearTimeout(timer)
  }, [])
  return isCalm
}
