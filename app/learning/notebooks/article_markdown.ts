import type { PageArticle } from '../../browser/reader/page_article.ts'
import { buildReaderDocument } from '../../browser/reader/reader/build_reader_document.ts'
import type { ReaderBlock } from '../../browser/reader/reader/reader_document.ts'

/** What is learned from a page: its article with headings, lists, tables and formulas, but without its pictures. */
export function markdownOf(article: PageArticle): string {
  // Such as the text of a document, whose pages have their numbers there.
  if (!article.contentHtml) return article.renderedContent
  const { blocks } = buildReaderDocument(article, () => true)
  const places = new Places()
  let written = ''
  let wasItem = false
  // Its title and its origin are known already.
  for (const block of blocks.filter((each, index) => index > 0 && !each.isOrigin)) {
    const text = textOf(block)
    if (!text) continue
    const { lines, isItem } = places.put(block, text)
    written += (written && (wasItem && isItem ? '\n' : '\n\n')) + lines
    wasItem = isItem
  }
  return written
}

/** Whatever belongs to an item begins where that item's words do. */
class Places {
  /** Of the items around, from the outermost. */
  readonly #markWidths: number[] = []

  put({ kind, indent = 0, marker, quotedAt }: ReaderBlock, text: string) {
    const own = kind === 'listItem' ? (/^\S+ /.exec(text)?.[0] ?? '') : ''
    const isItem = kind === 'listItem' || marker !== undefined
    const mark = isItem ? markOf(own || (marker ?? '')) : ''
    const depth = isItem ? Math.max(indent - 1, 0) : indent
    this.#markWidths.length = Math.min(this.#markWidths.length, depth)
    const blanks = (from: number, to: number) =>
      ' '.repeat(this.#markWidths.slice(from, to).reduce((sum, width) => sum + width, 0))
    const before =
      quotedAt === undefined ? blanks(0, depth) : `${blanks(0, quotedAt)}> ${blanks(quotedAt, depth)}`
    if (isItem) this.#markWidths[depth] = /^- |^\d+\. /.exec(mark)?.[0].length ?? 0
    const further = `\n${before}${' '.repeat(isItem ? (this.#markWidths[depth] ?? 0) : 0)}`
    const lines = (mark + text.slice(own.length)).trim().replaceAll('\n', further)
    return { lines: before + lines, isItem }
  }
}

/** Only numbers and strokes are marks there. */
function markOf(marker: string): string {
  return /^\d/.test(marker) ? marker : marker === '• ' ? '- ' : `- ${marker}`
}

function textOf({ kind, level, spans }: ReaderBlock): string {
  const text = spans
    .map(({ text, math, pictogram }) => {
      if (math) return math.isDisplayed ? `$$${math.tex}$$` : `$${math.tex}$`
      return pictogram ? pictogram.description : text
    })
    .join('')
  switch (kind) {
    case 'image':
      return ''
    case 'heading':
      return `${'#'.repeat(level)} ${text.replace(/\s+/g, ' ').trim()}`
    case 'code':
      return fenced(text.replace(/\n$/, ''))
    case 'table':
      return tableOf(text)
    case 'listItem':
      return withLineBreaks(text)
    default:
      // It would become a heading.
      return withLineBreaks(text.trim()).replace(/^(?=#{1,6}\s)/gm, '\\')
  }
}

/** Markdown makes one line of others. */
const withLineBreaks = (text: string) => text.replace(/(?<=\S) *\n *(?=\S)/g, '  \n')

function fenced(code: string): string {
  const inside = code.match(/`{3,}/g)?.map(({ length }) => length) ?? []
  const fence = '`'.repeat(Math.max(2, ...inside) + 1)
  return `${fence}\n${code}\n${fence}`
}

function tableOf(text: string): string {
  const rows = text.split('\n').map((row) => row.split('  |  ').map((cell) => cell.replaceAll('|', '\\|')))
  const line = (cells: readonly string[]) => `| ${cells.join(' | ')} |`
  const [head = [], ...others] = rows
  return [line(head), line(head.map(() => '---')), ...others.map(line)].join('\n')
}
