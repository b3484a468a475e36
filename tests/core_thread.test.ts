import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { TestCore } from './core_window.ts'
import { openPageWindow } from './test_pages.ts'

declare const testCore: TestCore

test('when the core ends in the middle of calls, each fails with words a person reads, and the next call works', async () => {
  const { browser } = await openPageWindow('tests/core_window.ts')
  const failures = browser.window.evaluate(() => testCore.callUntilFailure())
  await new Promise((resolve) => setTimeout(resolve, 50))
  await browser.core.kill()
  const texts = await failures
  assert.ok(texts.length > 0)
  for (const text of texts) assert.match(text, /^操作未能完成，请重试/)
  assert.equal(await browser.window.evaluate(() => testCore.callOnce()), 'answered')
  assert.equal(await browser.window.evaluate(() => testCore.openCallCount()), 0)
})
