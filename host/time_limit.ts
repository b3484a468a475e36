/** Answers nothing when the work takes longer than that. It goes on all the same. */
export async function inTime<T>(limitMs: number, work: Promise<T>): Promise<T | undefined> {
  const late = Promise.withResolvers<undefined>()
  const timer = setTimeout(() => late.resolve(undefined), limitMs)
  try {
    return await Promise.race([work, late.promise])
  } finally {
    clearTimeout(timer)
  }
}

/**
 * Calls back after so many seconds in which this machine was at work: one that has slept meanwhile has not waited. The
 * answer calls it off.
 */
export function afterSecondsAwake(seconds: number, callBack: () => void): () => void {
  let left = seconds
  const timer = setInterval(() => {
    if (--left > 0) return
    clearInterval(timer)
    callBack()
  }, 1000)
  return () => clearInterval(timer)
}
