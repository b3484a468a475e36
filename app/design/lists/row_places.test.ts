import assert from 'node:assert/strict'
import { test } from 'node:test'
import { rowPlaces } from './row_places.ts'

test('a dragged row takes the place of those whose middle it has passed, and they make room for it', () => {
  // 100, 40 and 60 high, with gaps of 10.
  const places = rowPlaces([
    { top: 0, bottom: 100 },
    { top: 110, bottom: 150 },
    { top: 160, bottom: 220 },
  ])
  assert.deepEqual(
    [0, 20, 40, 100].map((distance) => places.placeAt(0, distance)),
    [0, 0, 1, 2],
  )
  assert.deepEqual(
    [-20, -40, -120].map((distance) => places.placeAt(2, distance)),
    [2, 1, 0],
  )
  assert.deepEqual([places.wayOf(0, 2), places.wayOf(2, 0)], [120, -160])
  assert.deepEqual(
    [0, 1, 2].map((place) => places.givenWay(place, { from: 0, to: 1 })),
    [0, -110, 0],
  )
  assert.deepEqual(
    [0, 1, 2].map((place) => places.givenWay(place, { from: 2, to: 0 })),
    [70, 70, 0],
  )
})
