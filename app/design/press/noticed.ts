import { useEffect, useState } from 'react'

/** Shorter than it takes to read a question and answer it. */
const noticedAfterMs = 500

/**
 * Whether the person can have seen what is shown. A page brings it when it likes, so also under a press that was meant
 * for something else, and that press must not give the page anything.
 */
export function useNoticed(isShown = true): boolean {
  const [isNoticed, setIsNoticed] = useState(false)
  useEffect(() => {
    if (!isShown) return undefined
    const timer = setTimeout(() => setIsNoticed(true), noticedAfterMs)
    return () => clearTimeout(timer)
  }, [isShown])
  return isNoticed
}
