import assert from 'node:assert/strict'
import { test } from 'node:test'
import { drawCover } from './cover_drawing.ts'
import { assignCoverStyles, coverStyleFor, disciplineCode } from './cover_styles.ts'

const look = ({ palette, layout, material }: ReturnType<typeof coverStyleFor>) =>
  `${palette}/${layout}/${material}`

test('books of one discipline look different while there are free looks, and then begin to repeat them', () => {
  const subjects = Array.from({ length: 400 }, (_, at) => ({ coverKey: `book-${at}`, discipline: 'LAW' }))
  assignCoverStyles(subjects)
  const looks = subjects.map((subject) => look(coverStyleFor(subject)))
  assert.equal(new Set(looks).size, 12 * 8 * 4)
})

test('a cover keeps its look, and both names of a discipline mean the same one', () => {
  const [chinese, code] = ['金融学', 'FIN'].map((discipline, at) =>
    coverStyleFor({ coverKey: `finance-${at}`, discipline }),
  )
  assert.deepEqual([chinese?.motif, code?.motif], [0, 0])
  assert.equal(coverStyleFor({ coverKey: 'finance-0', discipline: 'LAW' }), chinese)
  assert.deepEqual(['金融学', 'History', 'Personal study', 'Electrodynamics', ''].map(disciplineCode), [
    'FIN',
    'HISTORY',
    'PERSONAL',
    'ELECTRODYNAM',
    'READ',
  ])
})

test('whatever the style, a cover is drawn with finite numbers', () => {
  for (let motif = 0; motif < 11; motif += 1)
    for (let layout = 0; layout < 8; layout += 1) {
      const style = { palette: 0, layout, motif, material: layout % 4, seed: 4_294_967_295 }
      assert.doesNotMatch(Object.values(drawCover(style, 170, 240)).join(), /NaN|Infinity|undefined/)
    }
})
