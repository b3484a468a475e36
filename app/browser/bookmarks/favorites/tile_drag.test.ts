import assert from 'node:assert/strict'
import { mock, test } from 'node:test'
import { setImmediate as turn } from 'node:timers/promises'
import type { BookmarkNode } from '../../../../protocol/bookmarks.ts'
import { installTestFrames } from '../../../design/motion/test_frames.ts'
import { testTile } from './test_tiles.ts'
import { TileDrag } from './tile_drag.ts'
import { TileGrid } from './tile_grid.ts'

const frames = installTestFrames()
mock.timers.enable({ apis: ['setTimeout'] })
const grid = new TileGrid(444, 15)

/** Six tiles in a row: two folders and four bookmarks. What the store is asked stands in `asked`. */
function dragOf(answer: boolean = true) {
  const nodes = ['f1', 'f2', 'a', 'b', 'c', 'd'].map(testTile)
  const asked: string[] = []
  const ask = async (text: string) => {
    asked.push(text)
    return answer
  }
  const drag = new TileDrag(() => ({
    nodes,
    grid,
    place: (id, beforeId) => ask(`${id} before ${beforeId}`),
    moveInto: (id, folderId) => ask(`${id} into ${folderId}`),
    group: async (id, targetId) =>
      (await ask(`${id} with ${targetId}`)) ? ({ ...nodes[0], id: 'new' } as BookmarkNode) : undefined,
    onFailed: () => asked.push('said that it failed'),
  }))
  const middleOf = (place: number) => {
    const { x, y } = grid.cornerOf(place)
    return { x: x + 32, y: y + 32 }
  }
  const order = () => (drag.view.nodes ?? nodes).map(({ id }) => id).join(' ')
  return {
    drag,
    asked,
    order,
    lift: (id: string) => drag.start(id, middleOf(nodes.findIndex((node) => node.id === id))),
    /** On its icon, or so far below that its name is under the tile. */
    hold(place: number, ms: number, below = 0) {
      const { x, y } = middleOf(place)
      drag.move({ x, y: y + below })
      mock.timers.tick(ms)
    },
    async drop() {
      const dropped = drag.drop()
      // There and, when it was refused, back.
      for (let flight = 0; flight < 4; flight++) {
        frames.pass(300)
        await turn()
      }
      await dropped
    },
  }
}

test('a tile that rests between others moves there, and the store hears what it stands in front of', async () => {
  const { lift, hold, order, drop, asked, drag } = dragOf()
  lift('d')
  hold(2, 170, 36)
  assert.equal(order(), 'f1 f2 a b c d')
  hold(2, 20, 37)
  assert.equal(order(), 'f1 f2 d a b c')
  await drop()
  lift('a')
  hold(5, 200, 36)
  await drop()
  lift('b')
  await drop()
  assert.deepEqual(asked, ['d before a', 'a before undefined'])
  assert.deepEqual(drag.view, {})
})

test('a bookmark that is held over another one makes a folder that moves from there', async () => {
  const { lift, hold, drop, asked, drag } = dragOf()
  lift('c')
  hold(2, 340)
  const early = drag.view.target
  hold(2, 20)
  assert.deepEqual([early, drag.view.target?.id], [undefined, 'a'])
  await drop()
  assert.equal(drag.standsFor.get('new'), 'a')
  lift('c')
  hold(1, 360)
  await drop()
  assert.deepEqual(asked, ['c with a', 'c into f2'])
})

test('what the store refuses flies home and is said, and a drag that is taken away changes nothing', async () => {
  const { lift, hold, drop, asked, drag } = dragOf(false)
  lift('d')
  hold(2, 200, 36)
  await drop()
  const { x, y } = grid.cornerOf(5)
  assert.deepEqual([drag.x.value, drag.y.value, drag.scale.value, drag.view], [x, y, 1, {}])
  lift('a')
  hold(0, 360)
  const cancelled = drag.cancel()
  frames.pass(300)
  await cancelled
  assert.deepEqual(asked, ['d before a', 'said that it failed'])
})
