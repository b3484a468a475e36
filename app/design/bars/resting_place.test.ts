import assert from 'node:assert/strict'
import { test } from 'node:test'
import { restingPlace } from './resting_place.ts'

test('a dragged indicator rests on the nearest item, a flicked one at least one further', () => {
  const cases: readonly [place: number, placesPerSecond: number, count: number, rest: number][] = [
    [1.2, 0, 3, 1],
    [1.2, 0.8, 3, 1],
    [1.2, 1.2, 3, 2],
    [0.2, -30, 3, 0],
    [0, 1.2, 3, 1],
    [2, -1.2, 3, 1],
    [0.1, 12, 5, 3],
    [2, 9, 3, 2],
  ]
  for (const [place, speed, count, rest] of cases) {
    assert.equal(restingPlace(place, speed, count), rest, `${place} at ${speed} of ${count}`)
  }
})
