import assert from 'node:assert/strict'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import { bindings } from '../protocol/transport.ts'
import { eventually } from './eventually.ts'
import { openTestBrowser } from './test_browser.ts'

test('what nobody caught and every violent end has its line, without its secrets', async (context) => {
  const browser = await openTestBrowser(context)
  const { window } = browser
  const read = (name: string) => {
    const path = join(browser.profile.support, 'logs', name)
    return existsSync(path) ? readFileSync(path, 'utf8') : ''
  }
  const logged = async (...expected: readonly string[]) => {
    const missing = () => {
      const lines = read('error/error.log').match(/(?<=\[(?:ERROR|FATAL)\] ).*/g) as readonly string[] | null
      return expected.filter((line) => !lines?.includes(line))
    }
    await eventually(missing, [])
  }
  await window.evaluate((receive) => {
    // Fails in the window's own program: of errors in our script here it would not be told the text.
    setTimeout((globalThis as unknown as Record<string, () => void>)[receive] as () => void, 0, 'host', '!')
    const reason = new RangeError('refused with password=hunter2')
    dispatchEvent(new PromiseRejectionEvent('unhandledrejection', { promise: Promise.resolve(), reason }))
  }, bindings.receive)
  await logged('[PLOVER] [PlatformDispatcher] RangeError', '[PLOVER] [PlatformDispatcher] SyntaxError')

  const session = await window.createCDPSession()
  session.send('Page.crash').catch(() => {})
  await logged('[KOTLIN] [Host] window_lost isCalm=false')
  await window.waitForSelector('[data-startup="ready"]')
  await browser.core.kill()
  await logged('[BASALT] [BasaltRuntime] core_ended')
  browser.report(new TypeError('hunter2'))
  process.kill(-browser.processId, 'SIGKILL')
  await browser.closed
  await logged('[KOTLIN] [Host] uncaught_error', '[KOTLIN] [Host] chromium_ended code=null signal=SIGKILL')

  assert.match(read('info/info.log'), /\] initialized/, 'what waited was written at the end')
  assert.ok(
    !existsSync(join(browser.profile.support, 'analytics')),
    'nobody has been named who would be told',
  )
  assert.doesNotMatch(read('events/events.jsonl') + read('error/error.log'), /hunter2/)
})

test('a browser that closes by itself leaves no error', async (context) => {
  const browser = await openTestBrowser(context)
  await browser.close()
  assert.equal(readFileSync(join(browser.profile.support, 'logs/error/error.log'), 'utf8'), '')
})
