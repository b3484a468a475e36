import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { PageHttpResponse } from '../../../protocol/page_http.ts'
import { testWindow } from '../../../tests/test_window.ts'

const { servePageHttp } = await import('../../../host/page_http.ts')
const { store } = await import('../../platform/store.ts')
const { WebViewPluginHttpClient } = await import('../../userscripts/runtime/http_client.ts')
const { cancelTranslationHttpRequest, handleTranslationHttpRequest, translationHostsProvider } = await import(
  './http_bridge.ts'
)
type HttpExchange = Parameters<InstanceType<typeof WebViewPluginHttpClient>['send']>[0]

servePageHttp(testWindow.channels)
store.set(translationHostsProvider, ['translate.example', 'localhost', '127.0.0.1'])
const page = { isMainFrame: true }
const request = { requestId: ' 1 ', url: 'https://translate.example/v1', method: 'post' }

test('a request goes out as the script said, and the answer comes back as text', async () => {
  const sent: HttpExchange[] = []
  const client = {
    async send(exchange: HttpExchange): Promise<PageHttpResponse> {
      sent.push(exchange)
      return { status: 200, reasonPhrase: 'OK', headers: { a: 'b' }, body: new Uint8Array([104, 105, 255]) }
    },
  }
  const reply = await handleTranslationHttpRequest(
    client,
    { ...request, headers: { a: 'b', c: 1 }, body: 'é' },
    page,
  )
  assert.deepEqual(reply, { ok: true, response: { status: 200, headers: { a: 'b' }, body: 'hi\ufffd' } })
  const [{ id, method, headers, body } = assert.fail('nothing was sent')] = sent
  assert.deepEqual([id, method, headers, body], ['1', 'POST', { a: 'b' }, new Uint8Array([0xc3, 0xa9])])
})

const refused: [name: string, message: unknown, error: RegExp, frame?: { isMainFrame: boolean }][] = [
  ['no map', 'x', /request must be a map/],
  ['no method', { ...request, method: undefined }, /method is required/],
  ['another scheme', { ...request, url: 'ftp://translate.example/' }, /only supports http and https: ftp:/],
  ['a number as body', { ...request, body: 1 }, /body must be a string/],
  ['a list as headers', { ...request, headers: [] }, /headers must be a map/],
  [
    'another site',
    { ...request, url: 'https://bank.example/' },
    /bank.example is not the translation service/,
  ],
  ['a frame', request, /not from a frame/, { isMainFrame: false }],
  ['this machine by name', { ...request, url: 'http://localhost:1/' }, /on this machine/],
  ['this machine by address', { ...request, url: 'http://127.0.0.1:1/' }, /on this machine/],
]
for (const [name, message, error, frame = page] of refused) {
  test(`a translation request is refused for ${name}`, async () => {
    const reply = await handleTranslationHttpRequest(new WebViewPluginHttpClient(), message, frame)
    assert.equal(reply.ok, false)
    assert.match(reply.ok ? '' : reply.error, error)
  })
}

test('cancelling answers well whenever the request is named', () => {
  const client = new WebViewPluginHttpClient()
  const replies = [{ requestId: 'unknown' }, { requestId: '' }, 1].map((message) =>
    cancelTranslationHttpRequest(client, message),
  )
  assert.deepEqual(
    replies.map(({ ok }) => ok),
    [true, false, false],
  )
})
