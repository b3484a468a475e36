import type { PageText, PageTexts } from './page_texts.ts'

/** In the text of a document, whatever of it is drawn. */
export interface TextPlace {
  /** From zero; behind the last one is the document's end. */
  readonly page: number
  /** The same, of the page's pieces. */
  readonly piece: number
  readonly offset: number
}

export interface TextSpan {
  readonly start: TextPlace
  readonly end: TextPlace
}

export function spanBetween(one: TextPlace, other: TextPlace): TextSpan {
  const distance = one.page - other.page || one.piece - other.piece || one.offset - other.offset
  return distance <= 0 ? { start: one, end: other } : { start: other, end: one }
}

/** None while one of its pages hasn't been read yet. */
export function textOf({ start, end }: TextSpan, texts: PageTexts): string | undefined {
  const lines: string[] = []
  for (let page = start.page; page <= end.page && page < texts.count; page++) {
    const found = texts.alreadyRead(page)
    if (!found) return undefined
    const { printed, wraps, pieces } = found
    const indexOf = ({ piece, offset }: TextPlace) => (pieces[piece]?.start ?? printed.length) + offset
    const from = page === start.page ? indexOf(start) : 0
    const to = page === end.page ? indexOf(end) : printed.length
    const isAsRead = to - from === printed.length && wraps.length === 0
    const text = isAsRead ? found.text : texts.toRead(withoutWraps(found, from, to))
    lines.push(page < end.page ? text.replace(/\n?$/, '\n') : text)
  }
  return lines.join('')
}

function withoutWraps({ printed, wraps }: PageText, from: number, to: number): string {
  const ends = [...wraps.filter((end) => from <= end && end < to), to]
  return ends.map((end, at) => printed.slice(at === 0 ? from : (ends[at - 1] ?? 0) + 1, end)).join('')
}
