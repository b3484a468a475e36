import assert from 'node:assert/strict'
import { test } from 'node:test'
import { pathByHeadings } from './path_by_headings.ts'

test('a line that only names what follows is its title, a short sentence names the rest, and a title that was cut says so', () => {
  const texts = [
    'How bees decide where to live',
    'When a honeybee colony grows too large for its hive, half of it leaves.',
    'Scouts dance. The better the place is, the longer they go on.',
    'Each scout dances less after every visit, so that old news fades by itself.',
  ]
  const path = pathByHeadings(
    texts.map((text, number) => ({ number, materialName: 'Bees', headings: [], text })),
  )
  assert.deepEqual(
    path.map(({ title, concepts }) => [title, concepts[0]?.summary, concepts[0]?.sources]),
    [
      ['How bees decide where to live', texts[1], [0, 1]],
      ['Scouts dance', 'Scouts dance.', [2]],
      ['Each scout dances less after every…', texts[3], [3]],
    ],
  )
})
