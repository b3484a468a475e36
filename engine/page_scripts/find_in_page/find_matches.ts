import { type PageText, readPageText } from './page_text.ts'

/** Where a match stands. As plain data: a page may have tens of thousands, and the engine's own ranges take a while. */
export interface TextMatch {
  readonly startContainer: Text
  readonly startOffset: number
  readonly endContainer: Text
  readonly endOffset: number
}

/** In any letter case; a blank stands for any space between words. */
export function findMatches(searched: string): TextMatch[] {
  const words = searched.trim().split(/\s+/).map(RegExp.escape)
  if (words[0] === '') return []
  const { text, pieces } = readPageText()
  let piece = 0
  /** For places that come one after the other. */
  const placeAt = (place: number) => {
    while ((pieces[piece + 1]?.start ?? Number.POSITIVE_INFINITY) <= place) piece++
    const { node, start } = pieces[piece] as PageText['pieces'][number]
    return { node, offset: place - start }
  }
  return Array.from(text.matchAll(new RegExp(words.join('\\s+'), 'giu')), ({ index, 0: { length } }) => {
    const start = placeAt(index)
    const end = placeAt(index + length - 1)
    return {
      startContainer: start.node,
      startOffset: start.offset,
      endContainer: end.node,
      endOffset: end.offset + 1,
    }
  })
}
