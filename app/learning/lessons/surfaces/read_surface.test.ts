import assert from 'node:assert/strict'
import { test } from 'node:test'
import { readBuiltInBooks } from '../../../../core/learning/books/read_books.ts'
import { nearestStep, readSurface } from './read_surface.ts'

test('parts with one path share what is chosen, and whoever comes first decides where it begins', () => {
  const practice = { data_path: { '@path': '/practice' } }
  const surface = readSurface({
    type: 'Column',
    children: [
      {
        type: 'ChoiceTabs',
        ...practice,
        options: [
          { value: 'reread', label: 'Read' },
          { value: 'retrieve', label: 'Recall' },
        ],
      },
      {
        type: 'ConditionalPanel',
        ...practice,
        equals: 'retrieve',
        child: { type: 'FlowStepList', steps: [{ label: 'Close the book' }] },
      },
    ],
  })
  assert.deepEqual(
    [...(surface?.values ?? [])],
    [
      ['/practice', 'reread'],
      ['/node-2', 'node-2-0'],
    ],
  )
})

test('what can’t be drawn as a whole, or would never end, is refused before it is drawn', () => {
  const endless = { type: 'Card', child: {} }
  endless.child = endless
  const slider = { type: 'Slider', label: '', value: 1, min: 0, max: 10 }
  const broken = [
    undefined,
    endless,
    { type: 'Video' },
    { type: 'Column' },
    { ...slider, step: 0 },
    { ...slider, max: Number.NaN },
    { type: 'MetricBar', label: '', value: 1, max: 0 },
    { type: 'Column', children: Array.from({ length: 300 }, () => slider) },
  ]
  assert.deepEqual(
    broken.map((diagram) => readSurface(diagram)),
    broken.map(() => undefined),
  )
})

test('every explainer of the books can be shown', async () => {
  for (const { cards } of await readBuiltInBooks())
    for (const { title, diagram } of cards) assert.ok(readSurface(diagram), title)
})

test('a slider stops at its steps, and a tenth stays a tenth', () => {
  assert.deepEqual(
    [
      nearestStep(7.9, { min: 0, step: 3 }),
      nearestStep(0.31, { min: 0, step: 0.1 }),
      nearestStep(6.6, { min: 1 }),
    ],
    [9, 0.3, 7],
  )
})
