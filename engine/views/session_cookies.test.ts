import assert from 'node:assert/strict'
import { mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from 'node:test'
import type { CDPSession } from 'puppeteer-core'
import { CookieWatch } from './session_cookies.ts'

test('cookies that their site leaves as they are get another end, and nobody reads them while no page does anything', async (t) => {
  const engineFolder = mkdtempSync(join(tmpdir(), 'cookies-'))
  t.after(() => rmSync(engineFolder, { recursive: true }))
  const folder = join(engineFolder, 'Default/Storage/ext/a/b/c/def')
  const file = join(folder, 'Cookies')
  mkdirSync(folder, { recursive: true })
  writeFileSync(file, '')

  const jar = new Map<string, { readonly value: string; readonly session: boolean }>()
  const give = (name: string, value: string) => jar.set(name, { value, session: true })
  let done: string[] = []
  const session = {
    async send(method: string, cookie: { readonly name: string; readonly value: string }) {
      if (method === 'Network.setCookie') {
        done.push(`${cookie.name}=${cookie.value}`)
        jar.set(cookie.name, { value: cookie.value, session: false })
      } else done.push('read')
      const cookies = [...jar].map(([name, rest]) => ({ name, ...rest, domain: 'shop.example', path: '/' }))
      return { cookies }
    },
  } as unknown as CDPSession
  const waiting = { send: () => new Promise(() => {}) } as unknown as CDPSession
  let onStored = () => {}
  const watch = new CookieWatch(engineFolder, () => {
    done.push('stored')
    onStored()
  })
  const look = async (sessions = [session, session]) => {
    done = []
    await watch.look(sessions)
    return done
  }

  give('sid', 'renewed before the first look')
  assert.deepEqual(await look(), ['read', 'sid=renewed before the first look', 'stored'])
  watch.noteLife()
  give('basket', '3')
  give('token', 'a')
  assert.deepEqual(await look(), ['read'])
  give('token', 'b')
  assert.deepEqual(await look([waiting, session]), ['read', 'basket=3', 'stored'])
  assert.deepEqual(await look(), ['read', 'token=b', 'stored'])
  assert.deepEqual(await look(), [])

  watch.noteLife()
  assert.deepEqual(await look(), ['read'])
  give('sign-in', 'answered late')
  assert.deepEqual(await look(), ['read'])
  assert.deepEqual(await look(), ['read', 'sign-in=answered late', 'stored'])
  assert.deepEqual(await look(), [])

  give('token', 'renewed by a page that nobody touches')
  utimesSync(file, 1, 1)
  assert.deepEqual(await look(), ['read', 'token=renewed by a page that nobody touches', 'stored'])
  assert.deepEqual(await look(), ['read'])
  assert.deepEqual(await look(), [])

  // Its next page will bring another one, and that is not to wait for the next look.
  give('token', 'of the next page')
  done = []
  const stored = new Promise<void>((resolve) => {
    onStored = resolve
  })
  watch.noteRequest(() => [session])
  watch.noteRequest(() => [session])
  await stored
  assert.deepEqual(done, ['read', 'token=of the next page', 'stored'])
})

test('who has just signed in stays so: the cookie is stored seconds after the answer, though that takes a while', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const sent: string[] = []
  let cookies: readonly object[] = []
  const session = {
    async send(method: string) {
      sent.push(method)
      return { cookies }
    },
  } as unknown as CDPSession
  const stored: (() => void)[] = []
  new CookieWatch(tmpdir(), () => stored.shift()?.()).followSignIn(() => [session])
  const pass = async (ms: number) => {
    const done = new Promise<void>((resolve) => stored.push(resolve))
    t.mock.timers.tick(ms)
    await done
    return sent.splice(0)
  }
  assert.deepEqual(await pass(2000), ['Network.getAllCookies'])
  cookies = [{ name: 'sid', value: 'new', session: true, domain: 'shop.example', path: '/' }]
  assert.deepEqual(await pass(2000), ['Network.getAllCookies'])
  assert.deepEqual(await pass(4000), ['Network.getAllCookies', 'Network.setCookie'])
})
