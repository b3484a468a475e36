import assert from 'node:assert/strict'
import { test } from 'node:test'
import { storageGroups } from './storage_groups.ts'

const entries = (sizes: Readonly<Record<string, number>>) =>
  Object.entries(sizes).map(([kind, bytes]) => ({ kind, bytes: BigInt(bytes), recordCount: 0n }))

test('estimates are scaled so that together they are exactly what is used', () => {
  const cases: readonly (readonly [Readonly<Record<string, number>>, number, object])[] = [
    [
      { history: 3, bookmark: 3, agent_thread: 2, agent_thread_index: 2 },
      10_000,
      { threads: 4000, history: 3000, bookmarks: 3000 },
    ],
    [{ history: 1, bookmark: 1, constructor: 1 }, 100, { history: 33, bookmarks: 34, settings: 33 }],
    [{ history: 0 }, 0, { history: 0 }],
  ]
  for (const [sizes, used, shown] of cases) {
    const groups = storageGroups(entries(sizes), used).map(({ group, bytes }) => [group, bytes])
    assert.deepEqual(Object.fromEntries(groups), shown)
  }
})
