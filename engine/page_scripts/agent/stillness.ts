const pauseMs = 100
const limitMs = 1500

/** Ends when nothing has changed in the frame for a moment; some pages never rest. */
export function untilStill(): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      observer.disconnect()
      clearTimeout(limit)
      clearTimeout(pause)
      resolve()
    }
    const limit = setTimeout(end, limitMs)
    let pause = setTimeout(end, pauseMs)
    const observer = new MutationObserver(() => {
      clearTimeout(pause)
      pause = setTimeout(end, pauseMs)
    })
    observer.observe(document, { subtree: true, childList: true, characterData: true, attributes: true })
  })
}
