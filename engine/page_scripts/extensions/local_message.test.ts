import assert from 'node:assert/strict'
import { test } from 'node:test'
import { localMessage } from './local_message.ts'

test('messages take their placeholders and what the script gives', () => {
  const messages = {
    price: { message: '$Sum$ for $1, $$5 off, $unknown$', placeholders: { sum: { content: '$2 euros' } } },
  }
  assert.equal(localMessage(messages, 'Price', ['two', 7]), '7 euros for two, $5 off, $unknown$')
  assert.equal(localMessage(messages, 'missing'), '')
})
