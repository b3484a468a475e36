import type { PageArticle } from '../../browser/reader/page_article.ts'
import { buildReaderDocument } from '../../browser/reader/reader/build_reader_document.ts'
import type { ReaderBlock } from '../../browser/reader/reader/reader_document.ts'

/** What is learned from a page: its article with headings, lists, tables and formulas, but without its pictures. */
export function markdownOf(article: PageArticle): string {
  // Such as the text of a document, whose pages have their numbers there.
  if (!article.contentHtml) return article.renderedContent
  const { blocks } = buildReaderDocument(article, () => true)
  let written = ''
  let before: ReaderBlock | undefined
  // Its title and its origin are known already.
  for (const block of blocks.filter((each, index) => index > 0 && !each.isOrigin)) {
    const text = textOf(block)
    if (!text) continue
    const goesOn = before !== undefined && isItem(before) && isItem(block)
    written += (written && (goesOn ? '\n' : '\n\n')) + text
    before = block
  }
  return written
}

/** One that holds a list is a paragraph with a mark. */
const isItem = ({ kind, marker }: ReaderBlock) => kind === 'listItem' || marker !== undefined

function textOf(block: ReaderBlock): string {
  const { kind, level, indent = 1, marker = '' } = block
  const text = block.spans
    .map(({ text, math }) => (math ? (math.isDisplayed ? `$$${math.tex}$$` : `$${math.tex}$`) : text))
    .join('')
  if (isItem(block)) return `${'  '.repeat(indent - 1)}${`${marker}${text}`.replace(/^• /, '- ').trim()}`
  switch (kind) {
    case 'image':
      return ''
    case 'heading':
      return `${'#'.repeat(level)} ${text.replace(/\s+/g, ' ').trim()}`
    case 'quote':
      return text.trim().replace(/^/gm, '> ')
    case 'code':
      return `\`\`\`\n${text.replace(/\n$/, '')}\n\`\`\``
    case 'table':
      return tableOf(text)
    default:
      // It would become a heading.
      return text.trim().replace(/^(?=#{1,6}\s)/gm, '\\')
  }
}

function tableOf(text: string): string {
  const rows = text.split('\n').map((row) => row.split('  |  '))
  const line = (cells: readonly string[]) => `| ${cells.join(' | ')} |`
  const [head = [], ...others] = rows
  return [line(head), line(head.map(() => '---')), ...others.map(line)].join('\n')
}
