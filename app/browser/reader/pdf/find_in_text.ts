import type { PageText } from './page_texts.ts'

/** A part of one of the page's pieces. */
interface MatchPart {
  readonly piece: number
  readonly from: number
  readonly to: number
}

/** In the order of the text, at least one. */
export type TextMatch = readonly [MatchPart, ...MatchPart[]]

/** In any letter case; a blank stands for any space between words, also for the end of a line. */
export function findInText({ text, pieces }: PageText, query: string): TextMatch[] {
  const words = query.trim().split(/\s+/).map(RegExp.escape)
  if (words[0] === '') return []
  let first = 0
  return Array.from(text.matchAll(new RegExp(words.join('\\s+'), 'giu')), ({ index, 0: found }) => {
    const end = index + found.length
    while ((pieces[first + 1]?.start ?? Number.POSITIVE_INFINITY) <= index) first++
    const parts: MatchPart[] = []
    for (let piece = first; ; piece++) {
      const { start = end, length = 0, letters = '' } = pieces[piece] ?? {}
      if (start >= end) return parts as unknown as TextMatch
      // Letters that were written out can't be told apart any more.
      const isSame = letters.length === length
      const from = isSame ? Math.max(index - start, 0) : 0
      const to = isSame ? Math.min(end - start, length) : letters.length
      parts.push({ piece, from, to })
    }
  })
}
