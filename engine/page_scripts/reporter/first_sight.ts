import { world } from '../world.ts'

/** Answers once there is something to see in the page, or nothing more to wait for. */
world.answer('untilSeen', async () => {
  if (document.readyState === 'complete') return
  await new Promise((resolve) => {
    addEventListener('load', resolve, { once: true })
    new PerformanceObserver(resolve).observe({ type: 'paint', buffered: true })
  })
})
