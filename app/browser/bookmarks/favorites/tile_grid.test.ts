import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { BookmarkNode } from '../../../../protocol/bookmarks.ts'
import { testTile } from './test_tiles.ts'
import { hoverOf, TileGrid } from './tile_grid.ts'

test('a grid has as many columns as fit, and never none', () => {
  const columns = [20, 60, 139, 140, 152, 640].map((width) => new TileGrid(width, 15).columns)
  assert.deepEqual(columns, [1, 1, 1, 2, 2, 8])
})

test('a tile is taken by folders and made one with bookmarks, and else keeps among its own kind', () => {
  const grid = new TileGrid(292, 15)
  const nodes = ['f1', 'f2', 'a', 'b', 'c'].map(testTile)
  const over = (draggedId: string, place: number, aside = 0, candidateId?: string) => {
    const { x, y } = grid.cornerOf(place)
    const middle = { x: x + 32 + aside, y: y + 32 }
    const dragged = nodes.find(({ id }) => id === draggedId) as BookmarkNode
    const hover = hoverOf({ grid, nodes, dragged, middle, candidateId })
    if (hover.kind === 'merge') return `into ${hover.target.id}`
    return hover.kind === 'place' ? hover.place : hover.kind
  }
  const seen = {
    'a bookmark over a folder': over('b', 0),
    'a bookmark over another': over('b', 2),
    'beside it': over('b', 2, 36),
    'beside it, after it was over it': over('b', 2, 36, 'a'),
    'over itself': over('b', 3),
    'beside a folder': over('b', 0, 36),
    'a folder over another': over('f1', 1),
    'a folder over a bookmark': over('f1', 3),
    'behind the last': over('a', 6),
    'above all': hoverOf({ grid, nodes, dragged: nodes[2] as BookmarkNode, middle: { x: 40, y: -3 } }).kind,
  }
  assert.deepEqual(seen, {
    'a bookmark over a folder': 'into f1',
    'a bookmark over another': 'into a',
    'beside it': 2,
    'beside it, after it was over it': 'into a',
    'over itself': 3,
    'beside a folder': 2,
    'a folder over another': 'into f2',
    'a folder over a bookmark': 1,
    'behind the last': 4,
    'above all': 'outside',
  })
})
