import type { Page } from 'puppeteer-core'

/** A picture of the window once its start is over, its fonts and images are there and nothing loads or moves any more. */
export async function takePicture(window: Page): Promise<Uint8Array> {
  await window.waitForSelector('[data-startup="ready"], [data-startup="failed"]')
  await window.evaluate(settled)
  return window.screenshot({ type: 'png' })
}

const settled = `(async () => {
  await document.fonts.ready
  await Promise.all([...document.images].map((image) => image.decode().catch(() => {})))
  // Lights that wander for half a minute lead nowhere.
  const passing = () => document.getAnimations().filter((each) => each.effect?.getComputedTiming().endTime < 10_000)
  const isBusy = () =>
    document.querySelector(':is(progress, [role="progressbar"], [aria-busy="true"]):not([inert], [inert] *)') ||
    passing().some((each) => each.playState === 'running')
  const patience = Date.now() + 20_000
  // One thing follows another: a tab comes, and then its page loads.
  for (let restMs = 0; restMs < 200 && Date.now() < patience; restMs = isBusy() ? 0 : restMs + 50) {
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
})()`
