import assert from 'node:assert/strict'
import { test } from 'node:test'
import { entrySpacing, layOutWindowBar } from './window_bar_layout.ts'

test('with one window the bar is as wide as its two entries', () => {
  const bar = layOutWindowBar({ widths: [100, 76], position: 0, expansion: 0, barWidth: 382 })
  assert.deepEqual(bar, {
    capsuleWidth: 100 + 2 + 76 + 6,
    buttonGap: 26,
    rowLeft: 3,
    edgeFade: 0,
    mark: { left: 3, width: 100 },
  })
})

test('at rest the current entry is seen whole, with the one before it', () => {
  const widths = [100, 80, 120, 90, 76]
  const bar = layOutWindowBar({ widths, position: 2, expansion: 0, barWidth: 382 })
  assert.deepEqual([bar.capsuleWidth, bar.rowLeft], [80 + 2 + 120 + 6, 3 - 102])
  assert.deepEqual(bar.mark, { left: 3 + 82, width: 120 })
  const narrow = layOutWindowBar({ widths, position: 2, expansion: 0, barWidth: 220 })
  assert.equal((narrow.mark?.left ?? 0) + (narrow.mark?.width ?? 0), narrow.capsuleWidth - 3)
})

test('while it moves the current entry is in the middle, and the buttons beside the bar stay where they are', () => {
  const widths = [100, 100, 100, 100, 100, 100]
  const bar = layOutWindowBar({ widths, position: 2.5, expansion: 1, barWidth: 306 })
  assert.deepEqual([bar.capsuleWidth, bar.buttonGap], [306 - 2 * (44 + 8), 8])
  assert.deepEqual(bar.mark, { left: 3 + 48, width: 100 })
  const few = layOutWindowBar({ widths: [100, 76], position: 0, expansion: 1, barWidth: 382 })
  assert.deepEqual([few.capsuleWidth, few.buttonGap, few.edgeFade], [100 + 2 + 76 + 6, 26, 0])
})

test('a finger moves from entry to entry as far as these are apart', () => {
  const widths = [100, 80, 120]
  const spacings = [0, 0.5, 1, 2].map((position) => entrySpacing(widths, position))
  assert.deepEqual(spacings, [92, 92, 102, 102])
  assert.deepEqual([entrySpacing([], 0), entrySpacing([100], 0)], [88, 102])
})
