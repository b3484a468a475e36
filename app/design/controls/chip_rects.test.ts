import assert from 'node:assert/strict'
import { test } from 'node:test'
import { coversMostOf } from './chip_rects.ts'

test('a mark half over each of two chips covers neither', () => {
  const chip = (left: number, top = 0) => ({ left, top, width: 60, height: 30 })
  const covered = (mark: number) =>
    [chip(0), chip(60), chip(0, 40)].map((each) => coversMostOf(each, chip(mark)))
  assert.deepEqual(covered(30), [false, false, false])
  assert.deepEqual(covered(29), [true, false, false])
  assert.deepEqual(covered(31), [false, true, false])
})
