import assert from 'node:assert/strict'
import { test } from 'node:test'
import { withoutTokens } from './address_tokens.ts'

const addresses: readonly (readonly [address: string, told: string])[] = [
  ['https://a.test/?page=2&resetToken=abc&q=key', 'https://a.test/?page=2&resetToken=***&q=key'],
  [
    'https://a.test/in;jsessionid=12?code=77#access_token=x',
    'https://a.test/in;jsessionid=***?code=***#access_token=***',
  ],
  ['https://me:word@a.test/reset-password/4fQ8zz71Lk20aa', 'https://a.test/reset-password/***'],
  [
    'https://a.test/?next=https%3A%2F%2Fb.test%2F%3Fsid%3D5',
    'https://a.test/?next=https%3A%2F%2Fb.test%2F%3Fsid%3D***',
  ],
  [
    'https://a.test/d/1AbCdEfGhIjKlMnOpQ/edit?postcode=10115',
    'https://a.test/d/1AbCdEfGhIjKlMnOpQ/edit?postcode=10115',
  ],
]

test('an address tells nobody what signs the person in, and leads to the same place else', () => {
  assert.deepEqual(
    addresses.map(([address]) => withoutTokens(address)),
    addresses.map(([, told]) => told),
  )
})
