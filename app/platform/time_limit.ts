export class TimeLimitError extends Error {
  constructor(message: string) {
    super(message)
    this.name = 'TimeLimitError'
  }
}

/** Waits no longer than that. The work itself goes on, and its late end is ignored. */
export async function within<T>(
  limitMs: number,
  work: Promise<T>,
  message = 'Time limit passed',
): Promise<T> {
  const limit = Promise.withResolvers<never>()
  const timer = setTimeout(() => limit.reject(new TimeLimitError(message)), Math.max(limitMs, 0))
  try {
    return await Promise.race([work, limit.promise])
  } finally {
    clearTimeout(timer)
  }
}
