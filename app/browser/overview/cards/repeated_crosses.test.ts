import assert from 'node:assert/strict'
import { test } from 'node:test'
import { GridGeometry } from '../grid_geometry.ts'
import { cardWithCrossAt, noteCross, repeatsCross } from './repeated_crosses.ts'

test('a press where a cross was a moment ago goes on with closing, the second of a double click does nothing', () => {
  noteCross({ clientX: 200, clientY: 100, timeStamp: 1000 })
  const cases = [
    [{ clientX: 200, clientY: 100, timeStamp: 1120 }, 'twice'],
    [{ clientX: 210, clientY: 90, timeStamp: 1300 }, 'again'],
    [{ clientX: 120, clientY: 160, timeStamp: 1300 }, undefined],
    [{ clientX: 200, clientY: 100, timeStamp: 2100 }, undefined],
  ] as const
  for (const [press, expected] of cases) assert.equal(repeatsCross(press), expected)

  noteCross({ clientX: 200, clientY: 100, timeStamp: 3000 })
  noteCross({ clientX: 400, clientY: 100, timeStamp: 3400 })
  assert.equal(repeatsCross({ clientX: 200, clientY: 100, timeStamp: 3800 }), 'again', 'back at the first')
})

test('the next card is the one whose cross comes to rest there, also when a row fewer moves the cards down', () => {
  const geometry = new GridGeometry({ width: 430, height: 930 })
  const tabIds = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i']
  const { left, top, width } = geometry.cardAt(1)
  const cross = { x: left + width - 20, y: top + 20 }
  assert.equal(cardWithCrossAt(cross, { geometry, tabIds, offset: 0 })?.tabId, 'b')
  assert.equal(cardWithCrossAt({ ...cross, x: left + 40 }, { geometry, tabIds, offset: 0 })?.tabId, undefined)
  const rowHeight = geometry.cardAt(2).top - top
  assert.equal(cardWithCrossAt(cross, { geometry, tabIds, offset: rowHeight })?.tabId, 'd')
  const fewer = tabIds.slice(0, 8)
  for (const fromEnd of [0, 40]) {
    const offset = geometry.lastOffset(9) - fromEnd
    const seen = { x: cross.x, y: geometry.cardAt(3).top - (offset - rowHeight) + 20 }
    assert.equal(
      cardWithCrossAt(seen, { geometry, tabIds: fewer, offset })?.tabId,
      'd',
      `${fromEnd} from the end`,
    )
  }
})
