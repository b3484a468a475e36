import assert from 'node:assert/strict'
import { test } from 'node:test'
import { placeCallout } from './callout_place.ts'

test('a callout stays inside the window and points at its target', () => {
  const cases = [
    { target: { left: 180, width: 40 }, window: 400, place: { left: 30, width: 340, arrowLeft: 170 } },
    { target: { left: 30, width: 20 }, window: 400, place: { left: 16, width: 340, arrowLeft: 34 } },
    { target: { left: 380, width: 20 }, window: 400, place: { left: 44, width: 340, arrowLeft: 306 } },
    { target: undefined, window: 1000, place: { left: 330, width: 340, arrowLeft: 170 } },
    { target: { left: 0, width: 10 }, window: 232, place: { left: 16, width: 200, arrowLeft: 20 } },
  ]
  for (const { target, window, place } of cases) assert.deepEqual(placeCallout(target, window), place)
})
