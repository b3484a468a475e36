import { SearchedText } from '../../../protocol/searched_text.ts'
import type { PageText } from './page_text.ts'

/** Where a match stands. As plain data: a page may have tens of thousands, and the engine's own ranges take a while. */
export interface TextMatch {
  readonly startContainer: Text
  readonly startOffset: number
  readonly endContainer: Text
  readonly endOffset: number
}

/** Only the field itself can be marked. */
export interface FieldMatch {
  readonly field: Element
  /** In its text. */
  readonly start: number
  readonly end: number
}

export function findMatches(
  { text, pieces, isPrinted }: PageText,
  searched: string,
): (TextMatch | FieldMatch)[] {
  let piece = 0
  /** For places that come one after the other. */
  const placeAt = (place: number) => {
    while ((pieces[piece + 1]?.start ?? Number.POSITIVE_INFINITY) <= place) piece++
    const { node, start } = pieces[piece] as PageText['pieces'][number]
    return { node, offset: place - start }
  }
  return new SearchedText(text, { isPrinted }).find(searched).flatMap((found): (TextMatch | FieldMatch)[] => {
    const start = placeAt(found.start)
    const end = placeAt(found.end - 1)
    if (!(start.node instanceof Text))
      return [{ field: start.node, start: start.offset, end: end.offset + 1 }]
    if (!(end.node instanceof Text)) return []
    return [
      {
        startContainer: start.node,
        startOffset: start.offset,
        endContainer: end.node,
        endOffset: end.offset + 1,
      },
    ]
  })
}
