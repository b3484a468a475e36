import assert from 'node:assert/strict'
import { createHash } from 'node:crypto'
import { test } from 'node:test'
import { extensionId, publicKey } from './key_extension.ts'

test('the extension has the name that the engine makes out of its key', () => {
  const digits = createHash('sha256').update(publicKey).digest('hex').slice(0, 32)
  assert.equal(
    extensionId,
    digits.replace(/./g, (digit) => String.fromCharCode(97 + Number.parseInt(digit, 16))),
  )
})
