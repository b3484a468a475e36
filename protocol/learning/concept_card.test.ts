import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ConceptCard } from './concept_card.ts'

const card: ConceptCard = {
  title: 'Working memory',
  bridge: 'You know how a phone number slips away.',
  hookQuestion: 'Why does it slip?',
  formula: 'free = whole − load',
  diagnosticQuestion: 'What is a chunk?',
  probePrompt: 'Say it in your own words.',
  explanation: ['It holds few things.'],
  workedSteps: ['Count them.'],
  contrastPairs: [{ title: 'Chunk and heap', caseA: 'a word', caseB: 'letters', takeaway: 'Meaning binds.' }],
  diagnosticOptions: [
    { id: 'bound', text: 'Bound by meaning', misconceptionLabel: '', feedback: 'Yes.' },
    { id: 'any', text: 'Any heap', misconceptionLabel: 'heap', feedback: 'Not without meaning.' },
  ],
  correctOptionId: 'bound',
  cloze: {
    prompt: 'Fill in',
    template: 'A {{0}} needs {{1}}.',
    slotHints: ['unit', 'bond'],
    answers: ['chunk', 'meaning'],
    distractors: ['heap'],
  },
  stepBugSpotter: {
    prompt: 'Find it',
    explanation: 'Too many.',
    steps: ['Take 4', 'Take 40'],
    faultyStepIndex: 1,
  },
  tagGroups: [{ title: 'Chunks', tags: ['meaning'] }],
  diagram: { type: 'Column', children: [{ type: 'Text', text: 'Four places' }] },
  exhibit: { materialName: 'Notes', tableRows: [['a', 'b']], formulaInUnicode: true },
  windowSizes: [4, 4, 3],
}

function nested(levels: number): object {
  let node: object = { type: 'Text', text: 'deep' }
  for (let level = 1; level < levels; level++) node = { type: 'Card', child: node }
  return node
}
const circle = { type: 'Column', children: [] as object[] }
circle.children.push(circle)

const broken: readonly [what: string, change: object][] = [
  ['windows that leave a block out', { windowSizes: [4, 4] }],
  ['a single window', { windowSizes: [11] }],
  ['a right option with a misconception', { correctOptionId: 'any' }],
  ['a gap twice', { cloze: { ...card.cloze, template: '{{0}} and {{0}}' } }],
  ['a gap without an answer', { cloze: { ...card.cloze, template: '{{0}} {{1}} {{2}}' } }],
  ['a faulty step that is not there', { stepBugSpotter: { ...card.stepBugSpotter, faultyStepIndex: 2 } }],
  ['nothing to explain', { explanation: [] }],
  ['an unknown component', { diagram: { type: 'Script', text: 'alert(1)' } }],
  [
    'a slider that never moves',
    { diagram: { type: 'Slider', label: '', value: 1, min: 1, max: 2, step: 0 } },
  ],
  ['components too deep', { diagram: nested(21) }],
  [
    'too many components',
    { diagram: { type: 'Row', children: Array(200).fill({ type: 'Text', text: '' }) } },
  ],
  ['a component within itself', { diagram: circle }],
]

test('a card that could not be taught is refused', () => {
  assert.equal(ConceptCard.safeParse({ ...card, diagram: nested(20) }).success, true)
  const taken = broken.filter(([, change]) => ConceptCard.safeParse({ ...card, ...change }).success)
  assert.deepEqual(
    taken.map(([what]) => what),
    [],
  )
})
