import assert from 'node:assert/strict'
import { test } from 'node:test'
import { cardFrom, practiceFor, type WrittenPractice } from './unit_questions.ts'

const wrong = (text: string) => ({ text, misconception: 'Guessed', why: 'It isn’t so.' })
const practiceWith = (...wrongAnswers: string[]): WrittenPractice => ({
  keywords: [['gas']],
  recall: 'Say it.',
  question: 'Which gas is it?',
  rightAnswer: { text: 'The same', why: 'It is.' },
  wrongAnswers: wrongAnswers.map(wrong),
  gapSentence: { task: 'Fill in', sentence: 'It [[burns]].', otherWords: ['falls'] },
  workedSteps: ['Look.', 'Say.'],
  contrasts: [{ title: 'Alike', holds: 'This', doesNotHold: 'That', rule: 'Look twice.' }],
  faultyReasoning: {
    task: 'Find it',
    steps: ['Read.', 'Guess.', 'Write.'],
    faultyStep: 2,
    why: 'Never guess.',
  },
})
const unit = { title: 'Gas', concepts: [{ title: 'Gas', summary: '' }] }
const lesson = {
  lessonText: 'Gas.',
  bridge: 'So far.',
  hookQuestion: 'Why?',
  explanation: ['So.'],
  formula: '',
  isFormulaLatex: false,
  table: [],
  code: '',
  codeLanguage: '',
  explainer: '',
}

test('a model’s wrong answers are none that say the same as another one', () => {
  const optionsOf = (practice: WrittenPractice) =>
    cardFrom({
      unit,
      materialName: 'Notes',
      language: 'en',
      lesson,
      practice,
      spareDiagram: { type: 'Text', text: 'Gas' },
    }).diagnosticOptions.map(({ text }) => text)
  assert.deepEqual(optionsOf(practiceWith('the same.', 'CO', 'Co')).toSorted(), ['CO', 'Co', 'The same'])
  const { check } = practiceFor(unit, '')
  assert.equal(check?.(practiceWith('CO', 'CO')), undefined)
  assert.match(check?.(practiceWith('The same', 'the same.')) ?? '', /say the same/)
})

test('each concept stands over its own explanation, however many a model has written', () => {
  const concepts = ['Gas', 'Heat', 'Light'].map((title) => ({ title, summary: `${title} in short.` }))
  const explained = (...explanation: string[]) =>
    cardFrom({
      unit: { title: 'Fire', concepts },
      materialName: 'Notes',
      language: 'en',
      lesson: { ...lesson, explanation },
      practice: practiceWith('CO'),
      spareDiagram: { type: 'Text', text: 'Gas' },
    }).explanation
  assert.deepEqual(explained('A', 'B'), ['A', 'B', 'Light in short.'])
  assert.deepEqual(explained('A', 'B', 'C', 'D'), ['A', 'B', 'C\n\nD'])
})
