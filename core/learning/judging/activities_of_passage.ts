import { LearningActivityContent as Content } from '../../../protocol/learning/activities.ts'
import type { LearningLanguage } from '../../../protocol/learning/notebooks.ts'
import { mixed, numbered, type SolvedActivity } from './activities_of_level.ts'
import { wordsOfBlocks } from './words_of_blocks.ts'

export interface PractisedPassage {
  readonly id: string
  readonly title: string
  readonly text: string
  readonly conceptIds: readonly string[]
  readonly language: LearningLanguage
}

const mostGaps = 3
/** Shorter ones can be guessed. */
const shortestWord = { en: 5, 'zh-CN': 2 } as const

/** Where no model has taken part, the card asks the same everywhere: what the text itself says is asked instead. */
export function activitiesOfPassage(passage: PractisedPassage): readonly SolvedActivity[] {
  const { id, title, text, conceptIds, language } = passage
  const common = { conceptIds, context: undefined }
  const recall: SolvedActivity = {
    activity: {
      ...common,
      id: `${id}/recall`,
      prompt: title,
      content: Content.of.recall({ answer: text, hint: '' }),
      answerFormat: 'rating',
    },
    blockId: `${id}/9`,
    solution: { by: 'rating' },
  }
  const gaps = gapsIn(text, language)
  // A single word in the bank would be the answer.
  if (gaps.length < 2) return [recall]
  const options = numbered(
    mixed(
      gaps.map(({ word }) => word),
      id,
    ),
  )
  const { gap } = wordsOfBlocks(language)
  const blanks: SolvedActivity = {
    activity: {
      ...common,
      id: `${id}/blanks`,
      prompt: gaps.map(({ before, after }, at) => before + gap(at + 1, '') + after).join('\n\n'),
      content: Content.of.fillBlank({ blanks: gaps.map((_, at) => ({ id: `${at}`, options })) }),
      answerFormat: 'quickPractice',
    },
    blockId: `${id}/7`,
    solution: { by: 'slots', texts: new Map(gaps.map(({ word }, at) => [`${at}`, word])) },
  }
  return [recall, blanks]
}

interface Gap {
  readonly before: string
  readonly word: string
  readonly after: string
}

/** The longest word of each sentence, as long as it isn't given away by another one. */
function gapsIn(text: string, language: LearningLanguage): readonly Gap[] {
  const gaps: Gap[] = []
  const words = new Intl.Segmenter(language, { granularity: 'word' })
  for (const { segment } of new Intl.Segmenter(language, { granularity: 'sentence' }).segment(text)) {
    const sentence = segment.trim()
    const [longest] = [...words.segment(sentence)]
      .filter(({ segment: word, isWordLike }) => isWordLike && word.length >= shortestWord[language])
      .filter(({ segment: word }) => sentence.split(word).length === 2)
      .toSorted((one, other) => other.segment.length - one.segment.length)
    if (!longest) continue
    const { segment: word, index } = longest
    const isGivenAway = gaps.some(
      (gap) => gap.word === word || gap.before.includes(word) || gap.after.includes(word),
    )
    if (isGivenAway) continue
    gaps.push({ before: sentence.slice(0, index), word, after: sentence.slice(index + word.length) })
    if (gaps.length === mostGaps) break
  }
  return gaps
}
