import { type ActivityBlock, ActivityBlockContent as Block } from '../../../protocol/learning/blocks.ts'
import type { ClozeExercise, ConceptCard } from '../../../protocol/learning/concept_card.ts'
import type { LearningLanguage } from '../../../protocol/learning/notebooks.ts'
import { asksForSentence, ownQuestionsOf } from '../making/questions_of_passage.ts'
import { isPart } from './names_of_parts.ts'
import { sentencesIn } from './sentences.ts'
import { sentencesToAsk } from './sentences_to_ask.ts'
import { questionOfStep, wordsOfBlocks } from './words_of_blocks.ts'

/** What one section teaches. */
export interface SectionContent {
  readonly id: string
  readonly card: ConceptCard
  readonly language: LearningLanguage
  /** Of a text that nobody has made questions for, neither a model nor an author. */
  readonly passageTitle?: string | undefined
}

/**
 * The eleven cards that a section is studied with. Their ids follow from the section's own and their place, so that what
 * was answered is found again at the next start.
 */
export function buildConceptLessonBlocks({ id, card, language }: SectionContent): readonly ActivityBlock[] {
  const words = wordsOfBlocks(language)
  const { contrastPairs, explanation, hookQuestion, tagGroups, workedSteps } = card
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
      formulaLetters: card.formulaLetters ?? '',
      boundaries: contrastPairs.map(({ title, takeaway }) => ({ title, body: takeaway })),
      // Not what the example ends with: that would answer the next card.
      closingBridge: hookQuestion,
    }),
    Block.of.fadedWorkedExample({
      title: hookQuestion,
      problem: asksForSentence(card) ? card.bridge : problemOf(card),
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
    stepQuestion(card),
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

/** What a text itself says is read, asked and recalled. All other cards would be the same for every text. */
export function blocksOfSection(section: SectionContent): readonly ActivityBlock[] {
  const { card, language, passageTitle: title } = section
  const blocks = buildConceptLessonBlocks(section)
  if (title === undefined) return blocks
  const [text = ''] = card.explanation
  const own = ownQuestionsOf(card)
  return blocks.flatMap(({ id, content }) => {
    if (content.tag === 'intensiveReading') return { id, content: readingOf(title, text) }
    if (content.tag === 'flashcardRecall')
      return {
        id,
        content: recallOf(recallPrompt({ title, text, language }), text, card.exhibit.materialName),
      }
    return own.includes(content.tag) ? { id, content } : []
  })
}

const readingOf = (title: string, text: string) =>
  Block.of.intensiveReading({
    heading: title,
    openingBridge: '',
    sections: [{ subheading: '', body: text }],
    formula: '',
    isFormulaInUnicode: true,
    formulaLetters: '',
    boundaries: [],
    closingBridge: '',
  })

/** Days later "Summary" alone doesn't say of what. */
const recallOf = (prompt: string, answer: string, recallCue: string) =>
  Block.of.flashcardRecall({ prompt, recallCue, answer, keyPoints: [] })

interface RecalledText {
  readonly title: string
  readonly text: string
  readonly language: LearningLanguage
}

/**
 * Where the text begins with its title, that only reminds of the rest. The number of a part reminds nobody: there its first
 * sentence does.
 */
export function recallPrompt({ title, text, language }: RecalledText): string {
  const said = text.trim()
  const asked = isPart(title) ? sentencesToAsk(said) : []
  const beginsWithTitle = said.startsWith(title) && endsThere.test(said.slice(title.length))
  const opening =
    asked.find((sentence) => reminds.test(sentence)) ?? asked[0] ?? (beginsWithTitle ? title : undefined)
  return opening === undefined || said.endsWith(opening) ? title : wordsOfBlocks(language).goOn(opening)
}

/** Else its words are the beginning of a sentence. */
const endsThere = /^(?:[.。!！?？:：]|\s*(?:\n|$))/
/** "Use it." reminds of nothing, and a point with a number goes on. */
const reminds = /^(?![(（\d])(?:(?:\S+\s+){5}\S|(?:[^\p{Script=Han}]*\p{Script=Han}){10})/u

export const problemOf = ({ workedProblem, diagnosticQuestion }: ConceptCard) =>
  workedProblem ?? diagnosticQuestion

export function diagnosticQuestion(card: ConceptCard, prompt = card.diagnosticQuestion) {
  return Block.of.diagnosticMcq({ prompt, options: card.diagnosticOptions.map(({ text }) => text) })
}

export function gapQuestion({ cloze }: ConceptCard, prompt = cloze.prompt) {
  const { template, slotHints } = cloze
  return Block.of.tokenBankCloze({ prompt, template, slotHints, tokens: buildClozeTokenBank(cloze) })
}

export function stepQuestion({ stepBugSpotter }: ConceptCard, prompt = stepBugSpotter.prompt) {
  return Block.of.stepBugSpotter({ prompt, steps: stepBugSpotter.steps })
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

/** The portions in which a section is studied. */
export function windowsOf(section: SectionContent): readonly (readonly ActivityBlock[])[] {
  const shown = new Map(blocksOfSection(section).map((block) => [block.id, block]))
  const blocks = buildConceptLessonBlocks(section)
  let from = 0
  return section.card.windowSizes
    .map((size) => {
      from += size
      return blocks.slice(from - size, from).flatMap(({ id }) => shown.get(id) ?? [])
    })
    .filter((window) => window.length > 0)
}

/** None for a card of a follow-up. */
export function windowWith(section: SectionContent, blockId: string): number | undefined {
  const windows = windowsOf(section)
  const index = windows.findIndex((window) => window.some(({ id }) => id === blockId))
  return index < 0 ? undefined : index
}
