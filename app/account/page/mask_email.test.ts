import assert from 'node:assert/strict'
import { test } from 'node:test'
import { maskEmail } from './mask_email.ts'

test('of an address the first three letters and all from the @ on can be read', () => {
  const masked = ['alice@example.com', 'al@example.com', '@example.com', 'alice', undefined].map(maskEmail)
  assert.deepEqual(masked, ['ali•••@example.com', 'al•••@example.com', undefined, undefined, undefined])
})
