import type { ReaderKeyEntry } from '../../../settings/preferences/reader_preference.ts'
import type { ReaderDocument } from './reader_document.ts'

const quoteLength = 48

function clamp(offset: number, text: string): number {
  return Math.min(Math.max(offset, 0), Math.max(text.length - 1, 0))
}

/** The place with its words, which find it again when the text has changed. */
export function readerQuoteAt(text: string, offset: number): ReaderKeyEntry {
  const start = clamp(offset, text)
  return { offset: start, quote: text.slice(start, start + quoteLength) }
}

/** Where the same is said in another language. */
export function samePlaceIn(other: ReaderDocument, document: ReaderDocument, offset: number): number {
  if (other === document) return offset
  const number = document.blocks.findLastIndex((block) => block.offset <= offset)
  const [from, to] = [document.blocks[number], other.blocks[number]]
  if (!from || !to || other.blocks.length !== document.blocks.length)
    return Math.floor((offset / Math.max(document.text.length, 1)) * other.text.length)
  const within = offset - from.offset
  if (from.text === to.text) return to.offset + within
  // Rounded down, the beginning of a page would come to lie on the one before it.
  return (
    to.offset + Math.ceil((Math.min(within, from.text.length) / from.text.length) * to.text.length - 1e-6)
  )
}

/** Where the entry is in the text now. */
export function resolveReaderEntry(text: string, entry: ReaderKeyEntry | undefined): number {
  if (!entry) return 0
  const { offset, quote } = entry
  if (quote && !(offset < text.length && text.startsWith(quote, offset))) {
    // The same words may stand in many places, and the text has seldom moved far.
    const found = [text.lastIndexOf(quote, offset), text.indexOf(quote, offset)].filter((at) => at >= 0)
    if (found.length > 0) return found.reduce((one, other) => (other - offset < offset - one ? other : one))
  }
  return clamp(offset, text)
}
