import assert from 'node:assert/strict'
import type { RequestListener } from 'node:http'
import { test } from 'node:test'
import type { HttpAuthRequest } from '../protocol/page_views.ts'
import type { ServerTrustChallenge } from '../protocol/web_view/web_view.ts'
import { openPageWindow } from './test_pages.ts'
import { startTestSite } from './test_site.ts'
import { startUntrustedSite } from './untrusted_site.ts'

const window = await openPageWindow()

test('a site that nobody vouches for is asked about, opens once accepted, and says nothing for the next one', async (t) => {
  const requested: string[] = []
  const serve = (name: string): RequestListener => {
    return ({ url }, response) => {
      requested.push(name)
      // Each request takes a connection of its own, and with it the certificate anew.
      const type = url === '/script' ? 'text/javascript' : 'text/html'
      response.writeHead(200, { 'content-type': type, connection: 'close' })
      response.end(
        url === '/script'
          ? 'document.title += " and its script"'
          : `<title>${name}</title><script src="/script"></script>`,
      )
    }
  }
  const first = await startUntrustedSite(t, 'one', serve('first'))
  const second = await startUntrustedSite(t, 'two', serve('second'))
  const page = await window.open()
  await page.run(
    ({ answers }, accepted) => {
      answers.onReceivedServerTrustAuthRequest = (_, { protectionSpace: { port } }) => ({
        action: port === accepted ? 'PROCEED' : 'CANCEL',
      })
    },
    Number(new URL(first).port),
  )

  await page.load(first)
  const [{ protectionSpace }] = (await page.event('onReceivedServerTrustAuthRequest')) as [
    ServerTrustChallenge,
  ]
  assert.deepEqual(
    [protectionSpace.host, protectionSpace.sslError?.code, protectionSpace.sslCertificate?.issuedTo?.CName],
    ['127.0.0.1', 'UNTRUSTED', 'one.test'],
  )
  assert.equal(await page.run(async ({ view }) => (await view.getCertificate())?.issuedTo?.CName), 'one.test')

  await page.run(({ view }, url) => view.loadUrl({ url }), second)
  assert.deepEqual(await page.event('onReceivedError'), [
    { url: second, isForMainFrame: true },
    { description: 'ERR_CERT_AUTHORITY_INVALID', type: 'FAILED_SSL_HANDSHAKE' },
  ])
  assert.equal(await page.run(({ view }) => view.getTitle()), 'first and its script')
  assert.ok(!requested.includes('second'))
})

test('a page behind a sign-in opens with the right password and asks again after a wrong one', async (t) => {
  const rightEntry = `Basic ${btoa('ada:secret')}`
  const site = await startTestSite(t, {
    '/': ({ headers }, response) => {
      const isRight = headers.authorization === rightEntry
      response.writeHead(isRight ? 200 : 401, {
        'content-type': 'text/html',
        ...(!isRight && { 'www-authenticate': 'Basic realm="Vault"' }),
      })
      response.end(`<title>${isRight ? 'inside' : 'outside'}</title>`)
    },
  })
  const page = await window.open()
  await page.load(site.url('/'))
  await page.event('onTitleChanged', 'outside')
  await page.run(({ answers }) => {
    answers.onReceivedHttpAuthRequest = (_, { previousFailureCount }) => ({
      username: 'ada',
      password: previousFailureCount === 0 ? 'wrong' : 'secret',
    })
  })
  await page.forgetEvents()
  await page.load(site.url('/'))
  await page.event('onTitleChanged', 'inside')
  const [{ protectionSpace }] = (await page.event('onReceivedHttpAuthRequest')) as [HttpAuthRequest]
  assert.deepEqual(
    [protectionSpace.host, protectionSpace.port, protectionSpace.realm, protectionSpace.authenticationMethod],
    ['127.0.0.1', site.port, 'Vault', 'NSURLAuthenticationMethodHTTPBasic'],
  )
})
