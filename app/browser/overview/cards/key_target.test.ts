import assert from 'node:assert/strict'
import { test } from 'node:test'
import { keyTarget } from './key_target.ts'

test('arrow keys go from card to card and stop at the edges', () => {
  // Eight cards in rows of three: the last one has two.
  const cases: [key: string, from: number, to: number | undefined][] = [
    ['ArrowRight', 2, 3],
    ['ArrowLeft', 0, undefined],
    ['ArrowUp', 1, undefined],
    ['ArrowDown', 1, 4],
    ['ArrowDown', 5, 7],
    ['ArrowDown', 6, undefined],
    ['ArrowUp', 7, 4],
    ['Home', 7, 0],
    ['End', 0, 7],
    ['End', 7, undefined],
    ['a', 3, undefined],
  ]
  for (const [key, from, to] of cases) assert.equal(keyTarget(key, { from, count: 8, columns: 3 }), to, key)
})
