import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { ActivityBlock } from '../../../protocol/learning/blocks.ts'
import type { CardSession } from '../../../protocol/learning/service.ts'
import { firstCard, nextWindow } from './study_position.ts'

const items = ['a', 'b', 'c', 'd'].map((id) => ({ id }) as ActivityBlock)

test('a window begins with the card that was asked for, the one left half done, or the first that isn’t done', () => {
  const session = (blockId: string) => ({ blockId }) as CardSession
  const begin = (completedBlocks: string[], wanted?: string, halfDone: string[] = []) =>
    firstCard({ items, completedBlocks, sessions: halfDone.map(session), results: [] }, wanted)
  assert.deepEqual(
    [
      begin(['a']),
      begin(['a', 'b'], 'a'),
      begin(['a'], 'elsewhere'),
      begin(['a', 'b', 'c', 'd']),
      begin([], undefined, ['b', 'd']),
    ],
    [1, 0, 1, 0, 3],
  )
})

test('behind a window comes what nobody has answered, and for whoever reads it again simply the next one', () => {
  const behind = (index: number, openWindows: number[], wasWhole = false) =>
    nextWindow({ index, count: 3, openWindows }, wasWhole)
  assert.deepEqual(
    [behind(0, [0, 1, 2]), behind(0, [2]), behind(2, [1, 2]), behind(1, [1]), behind(1, [])],
    [1, 2, 1, undefined, undefined],
  )
  assert.deepEqual([behind(0, [], true), behind(2, [1], true), behind(2, [], true)], [1, 1, undefined])
})
