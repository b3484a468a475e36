import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { CDPSession } from 'puppeteer-core'
import { knowsPersonInFrame } from './cookies.ts'

test('in a frame a site knows the person by cookies made for that, and by all others in a page of the same owner', async () => {
  const page = 'https://evil.shared.example/recipe'
  const found = await Promise.all(
    [
      { url: 'https://mail.shared.example/', sameSite: 'Lax' },
      { url: 'https://mail.example/', sameSite: 'Lax' },
      { url: 'https://mail.example/', sameSite: 'None' },
      { url: 'https://one.github.io/', sameSite: 'Lax', page: 'https://other.github.io/' },
    ].map(({ url, sameSite, page: around = page }) => {
      const session = { send: async () => ({ cookies: [{ sameSite }] }) } as unknown as CDPSession
      return knowsPersonInFrame(session, url, around)
    }),
  )
  assert.deepEqual(found, [true, false, true, false])
})
