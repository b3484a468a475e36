import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import { type PageHttpRequest, pageHttp } from '../../../protocol/page_http.ts'
import { testWindow } from '../../../tests/test_window.ts'

const { WebViewPluginHttpClient } = await import('./http_client.ts')

let asked: PageHttpRequest[]
let answerOf: (url: string) => { status: number; location?: string } | Promise<never>
const cancelled: string[] = []
testWindow.channels.serve(pageHttp.cancel, (key) => void cancelled.push(key))
testWindow.channels.serve(pageHttp.exchange, async (request) => {
  asked.push(request)
  const { status, location } = await answerOf(request.url)
  return { status, reasonPhrase: '', headers: { ...(location && { location }) }, body: new Uint8Array() }
})
beforeEach(() => {
  asked = []
})

const exchange = {
  id: '1',
  method: 'POST',
  url: 'https://a.b/',
  headers: { Authorization: 'secret', 'content-type': 'text/plain', accept: 'x' },
  body: new Uint8Array([1]),
  checkUrl: ({ hostname }: URL) => assert.notEqual(hostname, 'forbidden'),
}

test('a redirect to another site takes neither the sign-in nor, as a GET, the body along', async () => {
  answerOf = (url) => (url === exchange.url ? { status: 302, location: '//c.d/x' } : { status: 200 })
  const { status } = await new WebViewPluginHttpClient().send(exchange)
  assert.equal(status, 200)
  assert.deepEqual(
    asked.map(({ method, url, headers, body }) => [method, url, headers, body.length]),
    [
      ['POST', 'https://a.b/', exchange.headers, 1],
      ['GET', 'https://c.d/x', { accept: 'x' }, 0],
    ],
  )
})

test('redirects lead to no forbidden place and not on for ever', async () => {
  answerOf = () => ({ status: 307, location: 'https://forbidden/' })
  await assert.rejects(new WebViewPluginHttpClient().send(exchange), assert.AssertionError)
  assert.equal(asked.length, 1)
  answerOf = () => ({ status: 307, location: '/' })
  await assert.rejects(new WebViewPluginHttpClient().send(exchange), /Too many redirects/)
  assert.equal(asked.length, 1 + 11)
})

test('an id is free again once its request was cancelled, and a closed client takes none', async () => {
  const client = new WebViewPluginHttpClient()
  answerOf = () => new Promise(() => {})
  const first = client.send(exchange)
  await assert.rejects(client.send(exchange), /HTTP request already active: 1/)
  client.cancel('1')
  await assert.rejects(first, { kind: 'aborted' })
  const second = client.send(exchange)
  client.dispose()
  await assert.rejects(second, { kind: 'disposed' })
  await assert.rejects(client.send(exchange), { kind: 'disposed' })
  assert.deepEqual(
    cancelled,
    asked.map(({ key }) => key),
  )
})
