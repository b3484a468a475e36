/** A few at a time, in any order; answers them in theirs. After a failure nothing new begins, and what has begun ends. */
export async function mapAtOnce<T, R>(
  items: readonly T[],
  count: number,
  work: (item: T) => Promise<R>,
): Promise<R[]> {
  const results: R[] = []
  const waiting = items.entries()
  let failure: { readonly error: unknown } | undefined
  const goOn = async () => {
    for (const [place, item] of waiting) {
      try {
        results[place] = await work(item)
      } catch (error) {
        failure ??= { error }
      }
      if (failure) return
    }
  }
  await Promise.all(Array.from({ length: count }, goOn))
  if (failure) throw failure.error
  return results
}
