import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isOnSites } from './agent_sites.ts'
import { protectedPageKind } from './protected_pages.ts'

const pages: Readonly<Record<string, readonly string[]>> = {
  payment: [
    'https://www.paypal.com/checkoutnow',
    'https://pay.shop.example/4',
    'https://shop.example/payment',
  ],
  signIn: [
    'https://shop.example/Login?next=/',
    'https://accounts.mail.example/',
    'https://a.example/sign-in.php',
    'https://blog.example/wp-login.php?action=lostpassword',
    'https://app.example/#/login?next=/',
    'https://app.example/start#!/auth/new',
    'https://shop.example/auth/realms/4',
  ],
  bank: ['https://www.chase.com/', 'https://sparkasse-ulm.de/', 'https://online.first.bank/'],
  government: ['https://www.gov.uk/tax', 'https://irs.gov/', 'https://www.nta.go.jp/', 'https://x.gov.cn/'],
  internal: ['vexlan://home', 'about:blank', 'file:///etc/passwd', 'javascript:alert(1)', ''],
  none: [
    'https://shop.example/checkout',
    'https://foodbank.example/',
    'https://go.dev/',
    'https://go.dev/ref#login',
    'https://news.example/payments-in-europe',
    'http://localhost:3000/',
    'https://blog.example/how-to-login-faster',
    'https://blog.example/authors/4#login',
    'https://code.example/docs/auth',
  ],
}

test('assistants keep off pages for paying, signing in, banks and authorities, and off no others', () => {
  for (const [kind, addresses] of Object.entries(pages))
    for (const address of addresses) assert.equal(protectedPageKind(address) ?? 'none', kind, address)
})

test('a site is a host with those below it, on its port', () => {
  const sites = ['shop.test', 'localhost:3000']
  const belong = ['https://www.shop.test/a', 'http://pay.shop.test/', 'http://localhost:3000/']
  const others = [
    'https://shop.test.evil.test/',
    'https://myshop.test/',
    'http://localhost:4000/',
    'file://shop.test/',
  ]
  assert.deepEqual(
    [...belong, ...others].filter((url) => isOnSites(url, sites)),
    belong,
  )
})
