import { world } from '../world.ts'

/** Answers once there is something to see in the page, or nothing more to wait for. */
world.answer('untilSeen', async () => {
  await new Promise((resolve) => {
    new PerformanceObserver(resolve).observe({ type: 'paint', buffered: true })
    // A blank page paints nothing.
    const seeNothing = () => requestAnimationFrame(() => requestAnimationFrame(resolve))
    if (document.readyState === 'complete') seeNothing()
    else addEventListener('load', seeNothing, { once: true })
  })
})
