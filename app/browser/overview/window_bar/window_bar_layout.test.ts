import assert from 'node:assert/strict'
import { test } from 'node:test'
import { entrySpacing, layOutWindowBar } from './window_bar_layout.ts'

test('a bar whose entries have room is as wide as they are', () => {
  assert.deepEqual(layOutWindowBar({ widths: [100, 76], position: 0, barWidth: 382 }), {
    capsuleWidth: 100 + 2 + 76 + 6,
    buttonGap: 26,
    rowLeft: 3,
    fades: [0, 0],
    mark: { left: 3, width: 100 },
  })
})

test('on the smallest phone a part of the next window is seen beside a group, and the rest fades', () => {
  const windows = { widths: [86, 80, 84, 76], barWidth: 312 }
  const seen = 312 - 2 * (44 + 8) - 6
  assert.deepEqual(layOutWindowBar({ ...windows, position: 0 }), {
    capsuleWidth: seen + 6,
    buttonGap: 8,
    rowLeft: 3,
    fades: [0, 40],
    mark: { left: 3, width: 86 },
  })
  const { mark, fades } = layOutWindowBar({ ...windows, position: 1 })
  assert.deepEqual([mark, fades], [{ left: 3 + (seen - 80) / 2, width: 80 }, [27, 40]])
  const long = layOutWindowBar({ widths: [86, 184, 76], barWidth: 312, position: 1 })
  assert.deepEqual(long.fades, [9, 9], 'the name of the current one is read whole')
})

test('a finger moves from entry to entry as far as these are apart', () => {
  const widths = [100, 80, 120]
  const spacings = [0, 0.5, 1, 2].map((position) => entrySpacing(widths, position))
  assert.deepEqual(spacings, [92, 92, 102, 102])
  assert.deepEqual([entrySpacing([], 0), entrySpacing([100], 0)], [88, 102])
})
