import type { LearningLanguage } from '../../../protocol/learning/notebooks.ts'
import { blocksOfMarkdown } from '../service/blocks_of_markdown.ts'

/** Of what can be read aloud: no tables, no listings, no formulas. */
export function sentencesIn(text: string): readonly string[] {
  return blocksOfMarkdown(text)
    .flatMap((block) => (block.tag === 'paragraph' ? block.text.replace(/^• /, '').split('\n\n') : []))
    .flatMap((paragraph) => sentencesOfParagraph(paragraph.replace(/\s*\n\s*/g, ' ')))
    .map((sentence) => sentence.trim())
    .filter((sentence) => sentence !== '')
}

const bySentence = new Intl.Segmenter('en', { granularity: 'sentence' })

/** The segmenter takes the full stop of a title or an initial for the end, where a name follows. */
const endsWithAbbreviation =
  /(?<![\p{L}\p{N}°'’])(?:(?:\p{L}\. ?)*\p{L}|Dr|Mr|Mrs|Ms|Prof|St|vs|cf|al|Figs?|Eq|Vol|approx|ca)\.\s+$/u

function sentencesOfParagraph(paragraph: string): readonly string[] {
  const sentences: string[] = []
  for (const { segment } of bySentence.segment(paragraph)) {
    const last = sentences.at(-1)
    if (last && endsWithAbbreviation.test(last)) sentences[sentences.length - 1] = last + segment
    else sentences.push(segment)
  }
  return sentences
}

export interface Gap {
  readonly before: string
  readonly word: string
  readonly after: string
}

const mostGaps = 3

/** Shorter ones can be guessed. Notebooks have texts in other languages than their own. */
const isLongEnough = (word: string) => word.length >= (/\p{Script=Han}/u.test(word) ? 2 : 5)

/** The longest word of each sentence, of two the later one, as long as it stands nowhere else. */
export function gapsIn(sentences: readonly string[], language: LearningLanguage): readonly Gap[] {
  const whole = sentences.join('\n')
  const words = new Intl.Segmenter(language, { granularity: 'word' })
  const gaps = sentences.values().flatMap((sentence) => {
    const [longest] = [...words.segment(sentence)]
      .filter(({ segment: word, isWordLike }) => isWordLike && isLongEnough(word))
      .filter(({ segment: word }) => whole.split(word).length === 2)
      .toSorted((one, other) => other.segment.length - one.segment.length || other.index - one.index)
    if (!longest) return []
    const { segment: word, index } = longest
    return [{ before: sentence.slice(0, index), word, after: sentence.slice(index + word.length) }]
  })
  return [...gaps.take(mostGaps)]
}

const mostKeyWords = 10

/** The longest ones: they say most about it. */
export function keyWordsIn(text: string, language: LearningLanguage): readonly string[] {
  const segments = new Intl.Segmenter(language, { granularity: 'word' }).segment(text)
  const words = [...segments].filter(({ isWordLike }) => isWordLike).map(({ segment }) => segment)
  return [...new Set(words)]
    .filter(isLongEnough)
    .toSorted((one, other) => other.length - one.length)
    .slice(0, mostKeyWords)
}
