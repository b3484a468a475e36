import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { CDPSession } from 'puppeteer-core'
import { SettledCookies } from './session_cookies.ts'

test('only cookies that their site leaves as they are get another end while the browser runs', async () => {
  const jar = new Map([
    ['basket', { value: '3', session: true }],
    ['token', { value: 'a', session: true }],
  ])
  const written: string[] = []
  const session = {
    async send(method: string, cookie: { readonly name: string; readonly value: string }) {
      if (method === 'Network.setCookie') {
        written.push(`${cookie.name}=${cookie.value}`)
        jar.set(cookie.name, { value: cookie.value, session: false })
      }
      const cookies = [...jar].map(([name, rest]) => ({ name, ...rest, domain: 'shop.example', path: '/' }))
      return { cookies }
    },
  } as unknown as CDPSession

  const settled = new SettledCookies()
  await settled.keep([session])
  assert.deepEqual(written, [])
  jar.set('token', { value: 'b', session: true })
  await settled.keep([session])
  assert.deepEqual(written, ['basket=3'])
  await settled.keep([session])
  assert.deepEqual(written, ['basket=3', 'token=b'])
})
