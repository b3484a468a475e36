import assert from 'node:assert/strict'
import { test } from 'node:test'
import { firstRows, type ListRow, updateRows } from './list_rows.ts'

const letter = (item: string) => item.charAt(0)
const rowsOf = (items: string) => firstRows([...items], letter)
/** `b` stays, `-c` is on its way out, `d+35` comes after 35 ms. */
const shown = (rows: readonly ListRow<string>[]) =>
  rows
    .map(({ item, isLeaving, entersAfterMs }) =>
      isLeaving ? `-${item}` : entersAfterMs === undefined ? item : `${item}+${entersAfterMs}`,
    )
    .join(' ')

test('rows come, go and stay by their keys', () => {
  const cases = [
    { from: 'abc', to: 'abc', rows: 'a b c' },
    { from: 'a', to: 'abcd', rows: 'a b+0 c+35 d+70' },
    { from: 'abc', to: 'xyz', rows: '-a -b -c x+120 y+155 z+190' },
    { from: 'abcd', to: 'ad', rows: 'a -b -c d' },
    { from: 'abc', to: 'cab', rows: 'c a b' },
    { from: 'abc', to: 'cxa', rows: 'c x+0 a -b' },
    { from: 'abc', to: '', rows: '-a -b -c' },
    { from: '', to: '0123456789', rows: '0+0 1+35 2+70 3+105 4+140 5+175 6+210 7+245 8+245 9+245' },
  ]
  for (const { from, to, rows } of cases) {
    assert.equal(shown(updateRows(rowsOf(from), [...to], letter)), rows, `${from} to ${to}`)
  }
})

test('a row keeps its identity while its item changes or moves, not when it comes back', () => {
  const before = rowsOf('ab')
  const moved = updateRows(before, ['b new', 'a'], letter)
  assert.deepEqual(
    moved.map(({ id, item }) => [id, item]),
    [
      [before[1]?.id, 'b new'],
      [before[0]?.id, 'a'],
    ],
  )
  const back = updateRows(updateRows(before, ['a'], letter), ['a', 'b'], letter)
  assert.equal(shown(back), 'a -b b+0')
  assert.equal(new Set(back.map(({ id }) => id)).size, 3)
})
