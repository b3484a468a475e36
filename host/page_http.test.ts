import assert from 'node:assert/strict'
import { test } from 'node:test'
import { startTestSite } from '../tests/test_site.ts'
import { exchange, isLocalUrl } from './page_http.ts'

test('an address leads here however it is written', async () => {
  const local = [
    'http://localhost/',
    'http://0x7f.1/',
    'http://2130706433/',
    'https://[::1]:8443/',
    'http://192.168.0.1/',
  ]
  for (const url of local) assert.equal(await isLocalUrl(url), true, url)
  assert.equal(await isLocalUrl('https://8.8.8.8/'), false)
  assert.equal(await isLocalUrl('https://nobody.invalid/'), false)
})

test('a request carries method, headers and body, and a redirect is an answer', async (t) => {
  const site = await startTestSite(t, {
    '/': async (request, response) => {
      const sent = (await request.toArray()).join('')
      response.writeHead(307, { location: '/next', 'set-cookie': ['a=1', 'b=2'] })
      response.end(`${request.method} ${request.headers.accept} ${sent}`)
    },
  })
  const { status, headers, body } = await exchange(
    { method: 'PUT', url: site.url('/'), headers: { accept: 'x' }, body: new TextEncoder().encode('hi') },
    new AbortController().signal,
    () => false,
  )
  assert.deepEqual(
    [status, headers.location, headers['set-cookie'], new TextDecoder().decode(body)],
    [307, '/next', 'a=1, b=2', 'PUT x hi'],
  )
})

test('a request ends at once when it is cancelled', async (t) => {
  const asked = Promise.withResolvers<void>()
  const site = await startTestSite(t, { '/': () => asked.resolve() })
  const abort = new AbortController()
  const answer = exchange(
    { method: 'GET', url: site.url('/'), headers: {}, body: new Uint8Array() },
    abort.signal,
    () => false,
  )
  await asked.promise
  abort.abort()
  await assert.rejects(answer, { name: 'AbortError' })
})
