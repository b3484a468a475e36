import type { LiveView } from './live_view.ts'

/**
 * Nothing is drawn of a page without a place, so one that waits for its next frame, or for something to come into sight,
 * would wait for ever.
 */
const asIfSeen = `
globalThis.requestAnimationFrame = (run) => setTimeout(() => run(performance.now()), 16)
globalThis.cancelAnimationFrame = clearTimeout
globalThis.IntersectionObserver = class extends IntersectionObserver {
  #hear
  constructor(hear, options) {
    super(() => {}, options)
    this.#hear = hear
  }
  observe(target) {
    const boundingClientRect = target.getBoundingClientRect()
    const seen = { isIntersecting: true, isVisible: true, intersectionRatio: 1, time: performance.now() }
    const entry = { target, ...seen, boundingClientRect, intersectionRect: boundingClientRect, rootBounds: null }
    setTimeout(() => this.#hear.call(this, [entry], this))
  }
}`

/** From its next document on, the page does what it does for somebody who looks. */
export async function runUnseen({ session }: LiveView): Promise<void> {
  // At once, so that a load that is asked for next finds both.
  await Promise.all([
    session.send('Emulation.setFocusEmulationEnabled', { enabled: true }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: asIfSeen }),
  ])
}
