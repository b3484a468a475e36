import assert from 'node:assert/strict'
import { test } from 'node:test'
import { clampTabScale } from './use_tab_scale.ts'

test('two fingers make tabs between 88.5 and 195 pixels wide; few tabs are wider and only shrink', () => {
  const widths = (share: number) => [0.1, 1, 9].map((scale) => share * clampTabScale(scale, share))
  assert.deepEqual(widths(120), [88.5, 120, 195])
  assert.deepEqual(widths(240), [88.5, 240, 240])
})
