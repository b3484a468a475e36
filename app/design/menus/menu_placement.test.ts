import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type Box, type MenuAnchors, placeButtonMenu, placeContextMenu } from './menu_placement.ts'

const bounds: Box = { left: 12, top: 12, right: 412, bottom: 812 }
const panel = { width: 240, height: 200 }
const box = (left: number, top: number, width: number, height: number): Box => ({
  left,
  top,
  right: left + width,
  bottom: top + height,
})

test('a context menu lies below what was pressed, above it, beside it, or where most room is', () => {
  const cases: readonly [string, Box, 'left' | 'right', [left: number, top: number]][] = [
    ['below, right edges aligned', box(100, 100, 250, 50), 'right', [110, 158]],
    ['below, left edges aligned', box(20, 100, 380, 50), 'left', [20, 158]],
    ['below, moved into the bounds', box(0, 100, 30, 30), 'right', [12, 138]],
    ['above at the bottom edge', box(20, 760, 380, 50), 'left', [20, 552]],
    ['to the right of a tall one', box(12, 20, 100, 780), 'left', [120, 20]],
    ['to the left of a tall one', box(300, 700, 100, 900), 'right', [160, 492]],
    ['over the end of a huge one that has more room below', box(0, 0, 430, 700), 'left', [12, 612]],
    ['over the start of a huge one that has more room above', box(0, 150, 430, 700), 'left', [12, 12]],
  ]
  for (const [name, anchor, side, [left, top]] of cases) {
    assert.deepEqual(placeContextMenu(anchor, panel, bounds, side), { left, top }, name)
  }
})

test('a menu hangs on its button by two points, and moves as far as it takes to be seen whole', () => {
  const button = box(300, 100, 40, 44)
  const inTheMiddle = box(180, 100, 40, 44)
  const cases: readonly [string, Box, MenuAnchors, [left: number, top: number]][] = [
    ['below a bottom anchor', button, { buttonAnchor: 'bottomRight' }, [100, 144]],
    ['above a top anchor', box(300, 600, 40, 44), { buttonAnchor: 'topRight' }, [100, 400]],
    ['with an offset', inTheMiddle, { buttonAnchor: 'bottomCenter', menuOffset: { y: 8 } }, [80, 152]],
    ['by points of its own', inTheMiddle, { buttonAnchor: 'center', menuAnchor: 'center' }, [80, 22]],
    ['pushed up from the bottom edge', box(300, 700, 40, 44), { buttonAnchor: 'bottomRight' }, [100, 612]],
    ['pushed in from the side', button, { buttonAnchor: 'bottomLeft' }, [172, 144]],
    ['over its button without an anchor', button, {}, [100, 100]],
    ['over its button and upwards near the bottom', box(20, 700, 40, 44), {}, [20, 544]],
  ]
  for (const [name, anchor, anchors, [left, top]] of cases) {
    assert.deepEqual(placeButtonMenu(anchor, panel, bounds, anchors), { left, top }, name)
  }
})
