import type { LearningLanguage } from '../../../protocol/learning/notebooks.ts'
import { blocksOfMarkdown } from '../service/blocks_of_markdown.ts'

/** Of what can be read aloud: no tables, no listings, no formulas. */
export function sentencesIn(text: string, language: LearningLanguage): readonly string[] {
  const bySentence = new Intl.Segmenter(language, { granularity: 'sentence' })
  return blocksOfMarkdown(text)
    .flatMap((block) => (block.tag === 'paragraph' ? block.text.replace(/^• /, '').split('\n\n') : []))
    .flatMap((paragraph) => [...bySentence.segment(paragraph.replace(/\s*\n\s*/g, ' '))])
    .map(({ segment }) => segment.trim())
    .filter((sentence) => sentence !== '')
}

export interface Gap {
  readonly before: string
  readonly word: string
  readonly after: string
}

const mostGaps = 3
/** Shorter ones can be guessed. */
const shortestWord = { en: 5, 'zh-CN': 2 } as const

/** The longest word of each sentence, of two the later one, as long as it isn't given away by another. */
export function gapsIn(sentences: readonly string[], language: LearningLanguage): readonly Gap[] {
  const gaps: Gap[] = []
  const words = new Intl.Segmenter(language, { granularity: 'word' })
  for (const sentence of sentences) {
    const [longest] = [...words.segment(sentence)]
      .filter(({ segment: word, isWordLike }) => isWordLike && word.length >= shortestWord[language])
      .filter(({ segment: word }) => sentence.split(word).length === 2)
      .toSorted((one, other) => other.segment.length - one.segment.length || other.index - one.index)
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
