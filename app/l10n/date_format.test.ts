import assert from 'node:assert/strict'
import { test } from 'node:test'
import { dateFormat } from './date_format.ts'

test('English says the hour as the country of the device does', (t) => {
  const hourIn = (language: string) => {
    t.mock.getter(globalThis, 'navigator', () => ({ language }))
    return dateFormat('en', { hour: 'numeric', minute: '2-digit' }).format(new Date(2027, 0, 1, 22, 56))
  }
  assert.deepEqual(['de-DE', 'en-GB', 'en-US'].map(hourIn), ['22:56', '22:56', '10:56 PM'])
})
