import assert from 'node:assert/strict'
import { test } from 'node:test'
import { draggedPosition, sheetShape, staysOpen } from './sheet_shape.ts'

test('a release keeps the sheet near its place, unless it is thrown', () => {
  const releases = [
    [0.75, 1.4],
    [0.75, 1.6],
    [0.69, 0],
    [1.1, -3],
  ] as const
  assert.deepEqual(
    releases.map(([position, speed]) => staysOpen(position, speed)),
    [true, false, false, true],
  )
})

test('pulled up beyond open, the sheet hardly follows and stretches', () => {
  const pulled = draggedPosition(1, -0.4)
  const [width, height] = String(sheetShape(pulled).scale).split(' ').map(Number)
  assert.equal(pulled, 1.02)
  assert.ok((height as number) > 1 && (width as number) < 1)
  assert.equal(draggedPosition(1, 0.4), 0.6)
})
