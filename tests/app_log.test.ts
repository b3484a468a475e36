import assert from 'node:assert/strict'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { setTimeout as sleep } from 'node:timers/promises'
import { bindings } from '../protocol/transport.ts'
import { openTestBrowser } from './test_browser.ts'

test('what nobody caught and what the host has to say lies in the log files, without its secrets', {
  timeout: 120_000,
}, async (context) => {
  const browser = await openTestBrowser(context)
  const read = (name: string) => {
    const path = join(browser.profile.support, 'logs', name)
    return existsSync(path) ? readFileSync(path, 'utf8') : ''
  }
  await browser.core.kill()
  await browser.window.evaluate((receive) => {
    // Fails in the window's own program: of errors in our script here it would not be told the text.
    setTimeout((globalThis as unknown as Record<string, () => void>)[receive] as () => void, 0, 'host', '!')
    const reason = new RangeError('refused with password=hunter2')
    dispatchEvent(new PromiseRejectionEvent('unhandledrejection', { promise: Promise.resolve(), reason }))
  }, bindings.receive)
  const missing = () => {
    const lines = new Set(read('error/error.log').match(/(?<=\[ERROR\] ).*/g))
    return [
      '[BASALT] [BasaltRuntime] core_ended',
      '[PLOVER] [PlatformDispatcher] RangeError',
      '[PLOVER] [PlatformDispatcher] SyntaxError',
    ].filter((line) => !lines.has(line))
  }
  for (let patience = 1000; patience > 0 && missing().length > 0; patience--) await sleep(20)
  await browser.close()

  assert.deepEqual(missing(), [])
  assert.match(read('info/info.log'), /\] initialized/, 'what waited was written at the end')
  assert.doesNotMatch(read('events/events.jsonl'), /hunter2/)
})
