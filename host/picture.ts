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
  const finite = () => document.getAnimations().filter((each) => each.effect?.getComputedTiming().endTime !== Infinity)
  const isBusy = () =>
    document.querySelector('progress') || finite().some((each) => each.playState === 'running')
  const patience = Date.now() + 20_000
  while (isBusy() && Date.now() < patience) {
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
})()`
