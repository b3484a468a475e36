import assert from 'node:assert/strict'
import { test } from 'node:test'
import { clampCentre, placeOfButton, restingCentre } from './button_place.ts'

const area = { width: 400, height: 800, top: 20, bottom: 10 }

test('the button stays within reach, wherever a finger takes it', () => {
  assert.deepEqual(
    [-50, 400, 900].map((y) => clampCentre(y, area)),
    [50, 400, 760],
  )
  assert.equal(restingCentre(area, 72), 696)
  assert.equal(clampCentre(500, { ...area, height: 60 }), 50)
  assert.deepEqual(placeOfButton(area, 400, false), { x: 288, y: 378 })
  assert.deepEqual(placeOfButton(area, 400, true), { x: 0, y: 378 })
  assert.deepEqual(placeOfButton(area, 400, true, { x: 390, y: 0 }), { x: 288, y: 28 })
  assert.deepEqual(placeOfButton({ ...area, width: 80 }, 400, true, { x: 70, y: 400 }), { x: 0, y: 378 })
})
