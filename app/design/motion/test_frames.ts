const frameMs = 1000 / 60

interface TestFrames {
  /** Lets that much time pass, with 60 frames a second. */
  pass(durationMs: number): void
  /** Lets that much time pass in a single frame, as when the window is busy. */
  skip(durationMs: number): void
}

/** For tests without a browser: frames pass only when the test says so. */
export function installTestFrames(): TestFrames {
  let nowMs = 0
  let requested: FrameRequestCallback[] = []
  globalThis.requestAnimationFrame = (callback) => requested.push(callback)
  globalThis.cancelAnimationFrame = () => {}

  const skip = (durationMs: number) => {
    nowMs += durationMs
    const callbacks = requested
    requested = []
    for (const callback of callbacks) callback(nowMs)
  }
  return {
    skip,
    pass(durationMs) {
      for (let leftMs = durationMs; leftMs > 0.001; leftMs -= frameMs) skip(Math.min(leftMs, frameMs))
    },
  }
}
