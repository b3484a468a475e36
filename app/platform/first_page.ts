const firstPage = Promise.withResolvers<void>()

/** The page in front stands, or there is none to wait for. */
export const noteFirstPage = firstPage.resolve

/** A site that is slow to answer holds nothing up for longer. */
const patienceMs = 1000

/** For what nobody sees yet: the first page of a start is asked of this window at every step, and comes before it. */
export function whenIdleAfterFirstPage(work: () => void, options?: IdleRequestOptions): () => void {
  setTimeout(noteFirstPage, patienceMs)
  let request = 0
  let isGivenUp = false
  void firstPage.promise.then(() => {
    if (!isGivenUp) request = requestIdleCallback(work, options)
  })
  return () => {
    isGivenUp = true
    cancelIdleCallback(request)
  }
}
