import { type ActivityBlock, ActivityBlockContent as Block } from '../../../protocol/learning/blocks.ts'
import type { ClozeExercise, ConceptCard } from '../../../protocol/learning/concept_card.ts'
import type { LearningLanguage } from '../../../protocol/learning/notebooks.ts'
import { asksForSentence } from '../making/questions_of_passage.ts'
import { sentencesIn } from './sentences.ts'
import { questionOfStep, wordsOfBlocks } from './words_of_blocks.ts'

/** What one section teaches. */
export interface SectionContent {
  readonly id: string
  readonly card: ConceptCard
  readonly language: LearningLanguage
}

/**
 * The eleven cards that a section is studied with. Their ids follow from the section's own and their place, so that what
 * was answered is found again at the next start.
 */
export function buildConceptLessonBlocks({ id, card, language }: SectionContent): readonly ActivityBlock[] {
  const words = wordsOfBlocks(language)
  const { contrastPairs, explanation, hookQuestion, stepBugSpotter, tagGroups, workedSteps } = card
  const pair = first(contrastPairs)
  const groupTitle = (at: number) => first(tagGroups, at).title
  const blocks = [
    Block.of.sectionBrief({
      bridge: card.bridge,
      hook: hookQuestion,
      // A foretaste: the next card has it whole.
      roadmap: tagGroups.map(({ title }, at) => ({ title, focus: firstSentenceOf(first(explanation, at)) })),
    }),
    Block.of.intensiveReading({
      heading: card.title,
      openingBridge: card.bridge,
      sections: explanation.map((body, at) => ({ subheading: groupTitle(at), body })),
      formula: card.formula,
      isFormulaInUnicode: card.exhibit.formulaInUnicode,
      boundaries: contrastPairs.map(({ title, takeaway }) => ({ title, body: takeaway })),
      // Not what the example ends with: that would answer the next card.
      closingBridge: hookQuestion,
    }),
    Block.of.fadedWorkedExample({
      title: hookQuestion,
      problem: asksForSentence(card) ? card.bridge : card.diagnosticQuestion,
      steps: workedSteps.map((detail, at) => ({
        label: words.step(at + 1),
        prompt: questionOfStep(at, workedSteps.length, language),
        detail,
      })),
    }),
    Block.of.minimalPairGallery({
      labelA: words.caseA,
      labelB: words.caseB,
      pairs: contrastPairs.map(({ title, ...rest }) => ({ pivot: title, ...rest })),
    }),
    Block.of.interactiveExplainer({ title: hookQuestion, diagram: card.diagram, takeaway: pair.takeaway }),
    diagnosticQuestion(card),
    gapQuestion(card),
    Block.of.stepBugSpotter({ prompt: stepBugSpotter.prompt, steps: stepBugSpotter.steps }),
    Block.of.flashcardRecall({
      prompt: hookQuestion,
      recallCue: tagGroups.map(({ title }) => title).join(' / '),
      answer: explanation.join('\n'),
      keyPoints: tagGroups.map(({ title }) => title),
    }),
    Block.of.microOpenProbe({ prompt: card.probePrompt, guidanceHint: words.guidanceHint }),
    Block.of.microClarifier({
      title: pair.title,
      bridge: pair.caseA,
      angleShift: pair.caseB,
      keyRule: pair.takeaway,
    }),
  ]
  return blocks.map((content, at) => ({ id: `${id}/${at + 1}`, content }))
}

export function diagnosticQuestion(card: ConceptCard, prompt = card.diagnosticQuestion) {
  return Block.of.diagnosticMcq({ prompt, options: card.diagnosticOptions.map(({ text }) => text) })
}

export function gapQuestion({ cloze }: ConceptCard, prompt = cloze.prompt) {
  const { template, slotHints } = cloze
  return Block.of.tokenBankCloze({ prompt, template, slotHints, tokens: buildClozeTokenBank(cloze) })
}

/** The right words never stand in the order in which they are wanted. */
export function buildClozeTokenBank({ answers, distractors }: ClozeExercise): readonly string[] {
  return [...distractors.slice(0, 1), ...answers.toReversed(), ...distractors.slice(1)]
}

const firstSentenceOf = (text: string) => sentencesIn(text)[0] ?? text

/** One after the other, and from the start again. */
function first<T>(items: readonly T[], at = 0): T {
  return items[at % items.length] as T
}

/** The blocks in the portions in which they are studied. */
export function windowsOf<T>(blocks: readonly T[], { windowSizes }: ConceptCard): readonly (readonly T[])[] {
  let from = 0
  return windowSizes.map((size) => {
    from += size
    return blocks.slice(from - size, from)
  })
}
