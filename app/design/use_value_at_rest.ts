import { startTransition, useEffect, useState } from 'react'

/** For what is seldom in sight: while it `waits`, it follows the value only when the window has time. */
export function useValueAtRest<Value>(value: Value, waits: boolean): Value {
  const [atRest, setAtRest] = useState(value)
  useEffect(() => {
    if (!waits) return
    const request = requestIdleCallback(() => startTransition(() => setAtRest(value)), { timeout: 1000 })
    return () => cancelIdleCallback(request)
  }, [value, waits])
  return waits ? atRest : value
}
