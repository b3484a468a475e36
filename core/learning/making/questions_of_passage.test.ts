import assert from 'node:assert/strict'
import { test } from 'node:test'
import { ConceptCard } from '../../../protocol/learning/concept_card.ts'
import { buildConceptLessonBlocks } from '../judging/blocks_of_card.ts'
import { gradeProbe } from '../judging/grade_answer.ts'
import { conceptCardForSection } from './card_by_rule.ts'
import { withQuestionsOfPassage } from './questions_of_passage.ts'

const ice =
  'Glaciers carve valleys into the mountains. A **glacier** grows where more snow falls than melts.\n\n| a | b |\n| - | - |\n| 1 | 2 |'
test('without a model a passage is asked what it says, and one that says too little how to quote it', () => {
  const ask = (text: string, ...others: string[]) => {
    const byRule = conceptCardForSection({ materialName: 'Notes', text, index: 0 }, 'en')
    const card = withQuestionsOfPassage(byRule, {
      title: 'Ice',
      text,
      neighbours: others.map((other, at) => ({
        title: `Other ${at + 1}`,
        text: other,
      })),
      index: 0,
      language: 'en',
    })
    return { byRule, card: ConceptCard.parse(card) }
  }
  const { card } = ask(ice, 'Rivers deposit sediment downstream.', 'Wind moves sand around.')
  const { cloze, diagnosticOptions, correctOptionId, stepBugSpotter } = card
  assert.equal(
    cloze.template,
    'Glaciers carve valleys into the {{0}}.\nA {{1}} grows where more snow falls than melts.',
  )
  assert.deepEqual(
    [cloze.answers, cloze.distractors],
    [
      ['mountains', 'glacier'],
      ['downstream', 'moves'],
    ],
  )
  const right = diagnosticOptions.find(({ id }) => id === correctOptionId)
  assert.equal(right?.text, 'A glacier grows where more snow falls than melts.')
  assert.equal(stepBugSpotter.steps[stepBugSpotter.faultyStepIndex], 'Wind moves sand around.')
  assert.equal(stepBugSpotter.explanation, '“Wind moves sand around.” is from “Other 2”.')
  assert.match(`${card.diagnosticQuestion} ${stepBugSpotter.prompt}`, /“Ice”.+“Ice”/)
  // Where the sentences to choose from are not shown, nobody is asked about them.
  const worked = buildConceptLessonBlocks({ id: 'ice', card, language: 'en' })[2]?.content
  assert.equal(worked?.tag === 'fadedWorkedExample' && worked.problem, card.bridge)

  const retold =
    'Where more snow falls than melts a glacier grows. Whether it is so elsewhere, I would look up.'
  assert.equal(gradeProbe(retold, card).correct, true)

  const short = ask('Ice melts')
  assert.deepEqual(
    [short.card.cloze, short.card.diagnosticOptions, short.card.stepBugSpotter],
    [short.byRule.cloze, short.byRule.diagnosticOptions, short.byRule.stepBugSpotter],
  )
})
