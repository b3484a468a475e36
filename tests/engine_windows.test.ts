import assert from 'node:assert/strict'
import { test } from 'node:test'
import { openTestBrowser } from './test_browser.ts'
import { startTestSite } from './test_site.ts'

test('what the engine opens in a window of its own comes up in ours, and that window closes', async (t) => {
  const site = await startTestSite(t, { '/': '<title>searched for</title>' })
  const { chromium, window } = await openTestBrowser(t)
  const engine = await chromium.target().createCDPSession()
  const wanted = [
    [site.url('/'), 'searched for'],
    ['chrome://history/', 'Search history'],
    ['file:///tmp/nothing.txt', 'file:///tmp/nothing.txt'],
  ] as const
  for (const [url, shown] of wanted) {
    const { targetId } = await engine.send('Target.createTarget', { url })
    await window.waitForSelector(`::-p-text(${shown}), [placeholder="${shown}"]`)
    for (let isOpen = true; isOpen; ) {
      const { targetInfos } = await engine.send('Target.getTargets')
      isOpen = targetInfos.some((target) => target.targetId === targetId)
    }
  }
  assert.ok(!window.isClosed())
})
