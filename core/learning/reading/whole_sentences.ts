import { beginsPoint } from './list_points.ts'
import { hasWord } from './pdf_lines.ts'
import { continuedText, type PdfBlock } from './pdf_paragraphs.ts'
import { around, type Block } from './read_material.ts'

/** Notes, captions and formulas may stand in between. */
const mostBetween = 8
const longestRest = 900
const sentenceEnd = /[。！？][”』」’）]?|[.!?]["”’)]?\d{0,2}(?=\s+[^\p{Ll}\s]|$)/u

/**
 * A sentence goes on in the next column, or on the next page. Each page keeps passages of its own, so that they can be
 * marked there: the one in which a sentence begins has it whole.
 */
export function withWholeSentences(blocks: readonly PdfBlock[]): Block[] {
  const whole: PdfBlock[] = [...blocks]
  for (let at = 0; at < whole.length; at++) {
    for (let next = nextPart(whole, at); next > 0; next = nextPart(whole, at)) {
      const [start, rest] = [whole[at], whole[next]] as [PdfBlock, PdfBlock]
      const isSamePage = start.page === rest.page
      const end = isSamePage ? rest.text.length : endOfSentence(rest.text)
      const area = isSamePage ? around(start.area, rest.area) : start.area
      const isOpen = end === rest.text.length && rest.isOpen === true
      whole[at] = { ...start, text: continuedText(start.text, rest.text.slice(0, end).trim()), area, isOpen }
      const left = rest.text.slice(end).trim()
      if (left === '') whole.splice(next, 1)
      else whole[next] = { ...rest, text: left }
    }
  }
  return whole
}

const isCaption = /^(?:(?:fig|tab|abb)[a-z]*\.? ?\d|[图表] ?\d)/i

/** Where the sentence goes on, or 0. */
function nextPart(blocks: readonly PdfBlock[], at: number): number {
  const start = blocks[at] as PdfBlock
  if (start.level !== undefined || !start.isOpen || isCaption.test(start.text)) return 0
  for (let next = at + 1; next <= at + mostBetween; next++) {
    const block = blocks[next]
    if (!block || block.level !== undefined || (block.page ?? 0) > (start.page ?? 0) + 1) return 0
    // Directly above a list, or a next point, it has ended.
    if (block.hasBullet && next === at + 1) return 0
    const isAlike = Math.abs((block.size ?? 0) - (start.size ?? 0)) < 0.5
    if (isAlike && goesOn(start, block)) return next
    // The text around a formula is read in its order.
    if (isAlike && !isCaption.test(block.text) && !block.text.includes('\n')) return 0
  }
  return 0
}

const endsInShortWords = /^\p{Ll}{2,3}(?: \p{L}+)*[.!?]/u
/** Else it may be a part of a formula, such as "dt". */
const isText = (text: string) => hasWord.test(text) || endsInShortWords.test(text)

function goesOn(start: PdfBlock, { text, page, area }: PdfBlock): boolean {
  if (beginsPoint(text) || text.includes('\n')) return false
  if (!isText(start.text) || !isText(text)) return false
  if (/^\p{Ll}/u.test(text)) return true
  // In the same column a capital begins something else.
  const isElsewhere = page !== start.page || (area?.top ?? 0) < (start.area?.top ?? 0)
  return isElsewhere && !isCaption.test(text)
}

function endOfSentence(text: string): number {
  const found = sentenceEnd.exec(text)
  const end = found ? found.index + found[0].length : text.length
  return end > longestRest ? 0 : end
}
