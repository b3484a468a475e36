import type { Page } from 'puppeteer-core'

/** A window that is lost again sooner than this would be lost for ever. */
const patienceMs = 30_000

/** A window whose process has gone loads again, and its tabs come back as after a restart. */
export function reviveLostWindow(window: Page, giveUp: () => void): void {
  let lostAtMs = Number.NEGATIVE_INFINITY
  window.on('error', () => {
    const now = performance.now()
    if (now - lostAtMs < patienceMs) giveUp()
    else window.reload().catch(() => {})
    lostAtMs = now
  })
}
