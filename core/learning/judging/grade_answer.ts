import type { ActivityBlockContent, BlockAnswer } from '../../../protocol/learning/blocks.ts'
import type { ConceptCard } from '../../../protocol/learning/concept_card.ts'
import type { LearningLanguage } from '../../../protocol/learning/notebooks.ts'
import { refuseContent } from '../store/notebooks.ts'
import { buildClozeTokenBank } from './blocks_of_card.ts'
import { wordsOfBlocks } from './words_of_blocks.ts'

export interface ActivityGrade {
  readonly correct: boolean
  readonly matchedPoints: readonly string[]
  readonly missingPoints: readonly string[]
  readonly explanation: string
}

/** There is nothing to be right or wrong about. */
export const ungraded: ActivityGrade = {
  correct: true,
  matchedPoints: [],
  missingPoints: [],
  explanation: '',
}

const gradedBlocks: ReadonlySet<ActivityBlockContent['tag']> = new Set([
  'diagnosticMcq',
  'tokenBankCloze',
  'stepBugSpotter',
  'flashcardRecall',
  'microOpenProbe',
])

export const isGraded = ({ tag }: Pick<ActivityBlockContent, 'tag'>) => gradedBlocks.has(tag)

type AnswerTo<Tag extends BlockAnswer['tag']> = Extract<BlockAnswer, { tag: Tag }>
type Teaching = Pick<
  ConceptCard,
  'cloze' | 'correctOptionId' | 'diagnosticOptions' | 'stepBugSpotter' | 'tagGroups'
>

/** By the card alone, without a model. */
export function gradeAnswer(
  { tag }: Pick<ActivityBlockContent, 'tag'>,
  answer: BlockAnswer,
  card: Teaching,
  language: LearningLanguage,
): ActivityGrade {
  if (!isGraded({ tag })) return ungraded
  if (answer.tag !== tag) return refuseContent(`${answer.tag} is no answer to ${tag}`)
  const words = wordsOfBlocks(language)
  switch (answer.tag) {
    case 'diagnosticMcq':
      return gradeChoice(answer, card)
    case 'tokenBankCloze':
      return { ...gradeCloze(answer, card), explanation: words.clozeExplanation }
    case 'stepBugSpotter': {
      const { faultyStepIndex, explanation } = card.stepBugSpotter
      return { ...ungraded, correct: answer.selectedStep === faultyStepIndex, explanation }
    }
    case 'flashcardRecall':
      return { ...ungraded, correct: answer.rating === 'recalled', explanation: words.recallExplanation }
    case 'microOpenProbe': {
      const grade = gradeProbe(answer.text, card.tagGroups)
      return { ...grade, explanation: grade.correct ? '' : words.probeExplanation(grade.missingPoints) }
    }
    default:
      return ungraded
  }
}

function gradeChoice(
  { selected }: AnswerTo<'diagnosticMcq'>,
  { diagnosticOptions, correctOptionId }: Teaching,
): ActivityGrade {
  const { id, misconceptionLabel, feedback } =
    diagnosticOptions[selected] ?? refuseContent('须选择题面中的选项')
  const correct = id === correctOptionId
  return {
    correct,
    matchedPoints: [],
    missingPoints: correct ? [] : [misconceptionLabel],
    explanation: feedback,
  }
}

/** By the words, not by their places: a slot takes either of two equal tokens. */
function gradeCloze({ filledSlots }: AnswerTo<'tokenBankCloze'>, { cloze }: Teaching) {
  const { answers } = cloze
  if (filledSlots.length !== answers.length) refuseContent('槽位数须与题面一致')
  const tokens = buildClozeTokenBank(cloze)
  const matchedPoints = answers.filter((answer, slot) => tokens[filledSlots[slot] ?? -1] === answer)
  return {
    correct: matchedPoints.length === answers.length,
    matchedPoints,
    missingPoints: answers.filter((answer) => !matchedPoints.includes(answer)),
  }
}

/** By the words that it uses. */
export function gradeProbe(text: string, tagGroups: Teaching['tagGroups']) {
  const said = text.toLowerCase()
  const covered = tagGroups.filter(({ tags }) => tags.some((tag) => said.includes(tag.toLowerCase())))
  const matchedPoints = covered.map(({ title }) => title)
  const missingPoints = tagGroups.map(({ title }) => title).filter((title) => !matchedPoints.includes(title))
  return { correct: missingPoints.length === 0, matchedPoints, missingPoints }
}
