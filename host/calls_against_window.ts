import type { Browser as Chromium } from 'puppeteer-core'

/**
 * `tabs.remove`, `windows.remove`, `tabs.update` and `tabs.discard`, as the engine numbers them in its own statistics, for
 * good. Ours are answered by the window and never get there.
 */
const callsAgainstWindow = new Set([168, 269, 311, 1144])

/**
 * Tells whether an extension has just tried to close or replace our window. Otherwise nothing distinguishes that from a
 * person who presses the window's button. Each call is told once.
 */
export async function watchCallsAgainstWindow(engine: Chromium): Promise<() => Promise<boolean>> {
  const session = await engine.target().createCDPSession()
  return async () => {
    const query = 'Extensions.Functions.ExtensionCalls'
    const { histograms } = await session.send('Browser.getHistograms', { query, delta: true })
    return histograms.some(({ buckets }) => buckets.some(({ low }) => callsAgainstWindow.has(low)))
  }
}
