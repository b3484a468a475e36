import assert from 'node:assert/strict'
import { test } from 'node:test'
import { schemeOf } from '../../../design/luminance.ts'
import { averageColour, backgroundColours, blendOver } from './background_colours.ts'

const rows = (...colours: readonly (readonly number[])[]) =>
  new Uint8ClampedArray(
    colours.flatMap((colour) => Array.from({ length: 256 / colours.length }, () => colour).flat()),
  )

test('the averages of a picture are those of all of it, its first and its last lines', () => {
  assert.deepEqual(backgroundColours(rows([255, 0, 0, 255], [0, 0, 255, 255])), {
    overall: 0xff7f007f,
    top: 0xffff0000,
    bottom: 0xff0000ff,
  })
  assert.deepEqual(backgroundColours(rows([9, 9, 9, 0])), { overall: 0, top: 0, bottom: 0 })
})

test('a transparent pixel lends no colour, and lets the ground through', () => {
  const half = averageColour(new Uint8ClampedArray([200, 100, 0, 255, 0, 0, 0, 0]), 0, 2)
  assert.equal(half, 0x7fc86400)
  assert.equal(blendOver(0x80ff0000, 0xff0000ff), 0xff80007f)
  assert.equal(blendOver(0, 0xfff0f0f6), 0xfff0f0f6)
})

test('text is dark or light, whichever contrasts more', () => {
  const grounds = [0xffffffff, 0xff808080, 0xff7d7d7d, 0xff707070, 0xff000000]
  assert.deepEqual(grounds.map(schemeOf), ['light', 'light', 'light', 'dark', 'dark'])
})
