import assert from 'node:assert/strict'
import { test } from 'node:test'
import { restAfter, SheetShape } from './sheet_shape.ts'

test('the edge of the sheet stays under the finger, and the sheet comes to rest where it is let go', () => {
  const shape = new SheetShape({ height: 930, pillBottom: 82, safeBottom: 0, keyboard: 0 })
  const edge = (value: number) => shape.at(value).height + shape.at(value).bottom
  let value = 0
  for (const pixels of [-100, -250, -300, 200]) {
    const before = edge(value)
    value = shape.moved(value, pixels)
    assert.ok(Math.abs(edge(value) - before + pixels) < 0.01, `${pixels}`)
  }
  assert.equal(shape.moved(0.5, 5000), 0)
  assert.deepEqual(
    [
      [0.05, -900],
      [0.9, 900],
      [0.5, 0],
      [0.8, 0],
      [0.2, 0],
    ].map(([value = 0, speed = 0]) => restAfter(value, speed)),
    [1, 0, 0.58, 1, 0],
  )
})
