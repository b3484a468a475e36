import type { LearningPassage } from '../../../protocol/learning/materials.ts'
import { isWholeSentence } from '../judging/faults_of_sentences.ts'
import { sentencesIn } from '../judging/sentences.ts'
import { withoutFormulas } from '../service/blocks_of_markdown.ts'

/** Looked for once: a book has a thousand passages. */
const sentences = new WeakMap<LearningPassage, readonly string[]>()
export const sentencesOf = (passage: LearningPassage) =>
  sentences.getOrInsertComputed(passage, ({ text }) => sentencesIn(text))
export const wholeSentencesOf = (passage: LearningPassage) => sentencesOf(passage).filter(isWholeSentence)

const hasNoFormula = (sentence: string) => withoutFormulas(sentence) === sentence

export const hasSentences = (passage: LearningPassage) => sentencesOf(passage).length > 0

export const placeOf = ({ materialName, headings }: LearningPassage, depth = headings.length) =>
  [materialName, ...headings.slice(0, depth)].join('\n')

export const longestTitle = 80

/** A short line of plain text that no sign ends: it names what follows, and teaches nothing alone. */
export function isTitle({ headings, text }: LearningPassage): boolean {
  const line = text.trim()
  return headings.length === 0 && line.length <= longestTitle && /^[^\n]*[\p{L}\p{N}?？][:：]?$/u.test(line)
}

/**
 * Slides have no signs, but words that are no names. What has no pages has no title page and no words of pictures, but may
 * have a scrap such as "git *" below a heading.
 */
export const saysSomething = (passage: LearningPassage) =>
  wholeSentencesOf(passage).length > 0 ||
  (passage.page === undefined ? !isScrap(passage) : wordsIn(passage.text) >= fewWords)

/** Below a heading it takes more: "Red, blue" is no lesson. */
function isScrap({ headings, text }: LearningPassage): boolean {
  const letters = text.match(/[\p{L}\p{N}]/gu)?.length ?? 0
  const signs = text.match(/\p{Script=Han}/gu)?.length ?? 0
  return hasNoFormula(text) && letters + signs * 2 < (headings.length > 0 ? 60 : 8)
}

/** Signs of a font, one behind the other, or of a formula. */
const rows = /\p{Script=Han}{60,}|\p{Ll}+: (?:[\p{L}\p{N}\u{1d400}-\u{1d7ff}]\s?, ?){3,}/gu

function wordsIn(text: string): number {
  const said = text.replace(rows, '')
  return (
    (said.match(/(?<=^|\s)\p{Ll}{2,}/gu)?.length ?? 0) + (said.match(/\p{Script=Han}/gu)?.length ?? 0) / 2
  )
}

const fewWords = 15
