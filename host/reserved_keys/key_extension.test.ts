import assert from 'node:assert/strict'
import { createHash } from 'node:crypto'
import { test } from 'node:test'
import { extensionId, listExtensionId, listPublicKey, publicKey } from './key_extension.ts'

test('each extension has the name that the engine makes out of its key', () => {
  for (const [key, id] of [
    [publicKey, extensionId],
    [listPublicKey, listExtensionId],
  ] as const) {
    const digits = createHash('sha256').update(key).digest('hex').slice(0, 32)
    assert.equal(
      id,
      digits.replace(/./g, (digit) => String.fromCharCode(97 + Number.parseInt(digit, 16))),
    )
  }
})
