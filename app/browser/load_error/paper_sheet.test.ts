import assert from 'node:assert/strict'
import { test } from 'node:test'
import { columns, PaperSheet, triangles } from './paper_sheet.ts'

function newSheet() {
  const sheet = new PaperSheet()
  sheet.resize(490, 390)
  return { sheet, flat: sheet.positions.slice() }
}

test('a pulled sheet follows, hangs fast at its top edge, and is flat again 0.7 s after it was let go', () => {
  const { sheet, flat } = newSheet()
  sheet.grab({ x: 240, y: 200 })
  sheet.pullTo({ x: 320, y: 260 })
  for (let frame = 0; frame < 30; frame++) sheet.tick(17)
  const at = (20 * columns + 24) * 2
  assert.ok((sheet.positions[at] as number) > (flat[at] as number) + 20, 'the held point has moved along')
  assert.ok(sheet.positions.every(Number.isFinite))
  assert.deepEqual(sheet.positions.slice(0, columns * 2), flat.slice(0, columns * 2))
  sheet.letGo()
  sheet.tick(699)
  assert.equal(sheet.isIdle, false)
  sheet.tick(1)
  assert.equal(sheet.isIdle, true)
  assert.deepEqual(sheet.positions, flat)
  assert.ok(sheet.shades.every((shade) => shade === 1))
})

test('time is collected until it makes a whole step, and a slow frame makes four at most', () => {
  const { sheet, flat } = newSheet()
  sheet.grab({ x: 240, y: 200 })
  sheet.tick(10)
  assert.deepEqual(sheet.positions, flat)
  sheet.tick(10)
  assert.notDeepEqual(sheet.positions, flat)
  const [slow, quick] = [newSheet().sheet, newSheet().sheet]
  slow.grab({ x: 240, y: 200 })
  slow.tick(200)
  quick.grab({ x: 240, y: 200 })
  for (let step = 0; step < 4; step++) quick.tick(16.667)
  assert.deepEqual(slow.positions, quick.positions)
})

test('only a new size makes the sheet flat, and only near it can it be held', () => {
  const { sheet } = newSheet()
  assert.equal(sheet.resize(490.4, 390), false)
  assert.equal(sheet.resize(491, 390), true)
  assert.equal(sheet.canGrab({ x: -99, y: 489 }), true)
  assert.equal(sheet.canGrab({ x: -150, y: 0 }), false)
  assert.equal(triangles.length, 49 * 39 * 6)
})
