import type { Browser as Chromium } from 'puppeteer-core'

/** Resolves when none of the extension's pages is open and its worker sleeps. */
export async function untilUnused(chromium: Chromium, id: string): Promise<void> {
  const session = await chromium.target().createCDPSession()
  const isUsed = async () => {
    const { targetInfos } = await session.send('Target.getTargets')
    return targetInfos.some(({ url }) => URL.parse(url)?.host === id)
  }
  try {
    await session.send('Target.setDiscoverTargets', { discover: true })
    for (;;) {
      const ended = new Promise((resolve) => session.once('Target.targetDestroyed', resolve))
      if (!(await isUsed())) return
      await ended
    }
  } finally {
    await session.detach()
  }
}
