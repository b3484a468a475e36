import assert from 'node:assert/strict'
import { test } from 'node:test'
import { glassLookFor } from './glass_style.ts'

const preset = { nearBlur: 0.6, farBlur: 14, body: 0.8, veil: 0 }

test('clearer glass loses blur and body, more tinted glass gains both and a veil', () => {
  const looks = [0, 0.25, 0.5, 1].map((transparency) => glassLookFor(preset, transparency, 0.72))
  assert.deepEqual(looks, [
    { nearBlur: 7, farBlur: 14, body: 1, veil: 0.72 },
    { nearBlur: 3.8, farBlur: 14, body: 0.9, veil: 0.36 },
    preset,
    { nearBlur: 0.6, farBlur: 0.6, body: 0.2, veil: 0 },
  ])
})
