import type { FrameTiming } from './frame_timing_monitor.ts'

/** What the engine tells of a marked element, once it has been shown. */
interface ShownElement extends PerformanceEntry {
  readonly identifier: string
  /** When the window had done its part. */
  readonly paintTime: number
  readonly presentationTime: number
}

/** Taken away sooner, most marks are never told of. */
const keptMarks = 8

/** Puts a new mark into `place` with every frame, and tells how long that frame took. The answer ends it. */
export function followFrames(
  place: HTMLElement,
  tell: (timings: readonly FrameTiming[]) => void,
): () => void {
  const begun = new Map<string, { readonly vsyncMs: number; readonly buildBegunMs: number }>()
  let count = 0
  let next = requestAnimationFrame(function mark(vsyncMs) {
    next = requestAnimationFrame(mark)
    // Text that stands in a line with others is not told of.
    const element = document.createElement('div')
    element.textContent = '·'
    element.setAttribute('elementtiming', String(++count))
    place.append(element)
    if (place.childElementCount > keptMarks) place.firstElementChild?.remove()
    begun.set(String(count), { vsyncMs, buildBegunMs: performance.now() })
    begun.delete(String(count - 10 * keptMarks))
  })
  const observer = new PerformanceObserver((list) => {
    const timings = (list.getEntries() as ShownElement[]).flatMap(
      ({ identifier, paintTime, presentationTime }) => {
        const frame = begun.get(identifier)
        if (!frame) return []
        begun.delete(identifier)
        const { vsyncMs, buildBegunMs } = frame
        return {
          startMs: vsyncMs,
          vsyncOverheadMs: Math.max(buildBegunMs - vsyncMs, 0),
          buildMs: Math.max(paintTime - buildBegunMs, 0),
          rasterMs: Math.max(presentationTime - paintTime, 0),
        }
      },
    )
    if (timings.length > 0) tell(timings)
  })
  observer.observe({ type: 'element' })
  return () => {
    cancelAnimationFrame(next)
    observer.disconnect()
  }
}
