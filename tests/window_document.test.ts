import assert from 'node:assert/strict'
import { test } from 'node:test'
import { bindings } from '../protocol/transport.ts'
import { pressKey } from './person_keys.ts'
import { openTestBrowser } from './test_browser.ts'

const doors = [bindings.toCore, bindings.toHost]

test('the window keeps its document, and nothing else in it reaches host or core', async (t) => {
  const { chromium, window } = await openTestBrowser(t)
  await window.evaluate((names) => {
    Object.assign(globalThis, { isSame: true, doors: names })
    // As if nobody had taken the keys.
    addEventListener('keydown', (event) => event.stopImmediatePropagation(), true)
  }, doors)
  for (const key of ['F5', 'Control+r', 'Shift+F5', 'Alt+Home']) await pressKey(window, key)
  for (const address of ['https://example.invalid/', 'about:blank', 'blob:']) {
    await window.evaluate((given) => {
      location.href = given === 'blob:' ? URL.createObjectURL(new Blob(['<p>blob'])) : given
    }, address)
  }
  const found = await window.evaluate(() => {
    const names = (globalThis as unknown as { doors: string[] }).doors
    const frame = document.createElement('iframe')
    document.body.append(frame)
    return {
      isSame: 'isSame' in globalThis,
      own: names.every((name) => name in globalThis),
      frame: names.some((name) => name in (frame.contentWindow as Window)),
    }
  })
  assert.deepEqual(found, { isSame: true, own: true, frame: false })
  assert.deepEqual(
    chromium.targets().filter((target) => target.type() === 'page'),
    [],
  )
})
