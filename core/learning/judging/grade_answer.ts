import type { ActivityBlockContent, BlockAnswer, FeedbackDoubt } from '../../../protocol/learning/blocks.ts'
import type { ConceptCard } from '../../../protocol/learning/concept_card.ts'
import type { LearningLanguage } from '../../../protocol/learning/notebooks.ts'
import type { LearningTaskFailure } from '../../../protocol/learning/tasks.ts'
import type { FailedVerdict, WrittenVerdict } from '../making/judge_written.ts'
import { refuseContent } from '../store/notebooks.ts'
import { buildClozeTokenBank } from './blocks_of_card.ts'
import { wordsOfBlocks } from './words_of_blocks.ts'

export interface ActivityGrade {
  readonly correct: boolean
  readonly matchedPoints: readonly string[]
  readonly missingPoints: readonly string[]
  readonly explanation: string
  readonly doubt?: FeedbackDoubt
  /** Why the model couldn't be asked. */
  readonly failure?: LearningTaskFailure
}

/** There is nothing to be right or wrong about. */
const ungraded: ActivityGrade = {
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
type Teaching = Pick<ConceptCard, 'cloze' | 'correctOptionId' | 'diagnosticOptions' | 'stepBugSpotter'> &
  ProbedCard

/** What a free answer is measured by. */
export type ProbedCard = Pick<ConceptCard, 'probePrompt' | 'tagGroups' | 'explanation'>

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
      return { ...gradeCloze(answer, card), explanation: card.cloze.explanation ?? words.clozeExplanation }
    case 'stepBugSpotter': {
      const { faultyStepIndex, explanation } = card.stepBugSpotter
      return { ...ungraded, correct: answer.selectedStep === faultyStepIndex, explanation }
    }
    case 'flashcardRecall':
      return { ...ungraded, correct: answer.rating === 'recalled', explanation: words.recallExplanation }
    case 'microOpenProbe': {
      const grade = gradeProbe(answer.text, card)
      return grade.missingPoints.length > 0
        ? { ...grade, explanation: words.probeExplanation(grade.missingPoints) }
        : grade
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

/** By the words that it uses. Whoever only lists them, or repeats the question, has said nothing. */
export function gradeProbe(text: string, { probePrompt, tagGroups, explanation }: ProbedCard): ActivityGrade {
  const said = text.trim().toLowerCase()
  const isSaid = /\p{L}/u.test(said) && !probePrompt.toLowerCase().includes(said) && !isList(said, tagGroups)
  const covered = tagGroups.map(({ tags }) => isSaid && tags.some((tag) => said.includes(tag.toLowerCase())))
  const grade = gradeOfPoints(covered, { tagGroups })
  return isSaid && grade.matchedPoints.length === 0
    ? { ...grade, missingPoints: [], explanation: explanation.join('\n\n'), doubt: 'otherWords' }
    : { ...grade, explanation: '', doubt: 'onlyWords' }
}

/** At least a part of it: without a model nobody can tell. */
export const isSaidOtherwise = ({ doubt, matchedPoints }: Pick<ActivityGrade, 'doubt' | 'matchedPoints'>) =>
  doubt === 'otherWords' || (doubt === 'onlyWords' && matchedPoints.length > 0)

/** There is hardly anything else in it. */
function isList(said: string, tagGroups: ProbedCard['tagGroups']): boolean {
  const listed = tagGroups.map(({ tags }) =>
    tags.map((tag) => tag.toLowerCase()).filter((tag) => said.includes(tag)),
  )
  // A long one may hold a short one.
  const rest = listed
    .flat()
    .toSorted((one, other) => other.length - one.length)
    .reduce((left, tag) => left.replaceAll(tag, ' '), said)
  const words = new Intl.Segmenter(undefined, { granularity: 'word' })
  return (
    [...words.segment(rest)].filter(({ isWordLike }) => isWordLike).length <
    listed.filter(({ length }) => length > 0).length
  )
}

/** What the person's own model is asked to judge an answer by. */
export function probeTask({ probePrompt, tagGroups, explanation }: ProbedCard) {
  return {
    prompt: probePrompt,
    criteria: tagGroups.map(({ title, tags }) => `${title} (${tags.slice(0, 5).join(', ')})`),
    lesson: explanation.join('\n\n'),
  }
}

/** By what the model has found in it, if it has answered. */
export function gradeByModel(verdict: WrittenVerdict | FailedVerdict, card: ProbedCard): ActivityGrade {
  if ('failure' in verdict) return { ...ungraded, correct: false, doubt: 'notAssessed', ...verdict }
  return { ...gradeOfPoints(verdict.met, card), explanation: verdict.correction }
}

function gradeOfPoints(covered: readonly boolean[], { tagGroups }: Pick<ProbedCard, 'tagGroups'>) {
  const titles = tagGroups.map(({ title }) => title)
  const matchedPoints = titles.filter((_, at) => covered[at])
  const missingPoints = titles.filter((title) => !matchedPoints.includes(title))
  return { correct: missingPoints.length === 0, matchedPoints, missingPoints }
}
