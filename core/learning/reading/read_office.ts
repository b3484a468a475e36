import { type OfficeContentNode, OfficeParser } from 'officeparser'
import { type SetOffLine, withBoldHeadings } from './bold_headings.ts'
import { headingStyles } from './heading_styles.ts'
import { listMarks, withMark } from './list_marks.ts'
import { asPoint, isMarkdownItem, listsTogether, withTrueNumbers } from './list_points.ts'
import { withChapters, withNumberedHeadings } from './numbered_headings.ts'
import {
  type Block,
  type FileProblem,
  FileProblemError,
  longestPassage,
  type ReadBlocks,
} from './read_material.ts'
import { withoutFooters } from './slide_footers.ts'
import { withSymbols } from './symbol_font.ts'
import { namesSlide, withDepthsByNumber } from './title_depths.ts'
import { type ListMark, WordNumbers } from './word_numbers.ts'
import { partsOfWord } from './word_parts.ts'

type OfficeFormat = 'docx' | 'odt' | 'pptx' | 'odp' | 'rtf' | 'epub'

/** Only the text is unpacked, and never needs more. A small file can hold gigabytes of nothing. */
const decompressionLimits = { maxUncompressedBytes: 120_000_000, maxZipEntries: 20_000 }

const problems: Readonly<Record<string, FileProblem | undefined>> = {
  PASSWORD_REQUIRED: 'lockedSourceFile',
  PASSWORD_INCORRECT: 'lockedSourceFile',
  ZIP_ENTRY_COUNT_LIMIT_EXCEEDED: 'oversizedSourceFile',
  ZIP_SIZE_LIMIT_EXCEEDED: 'oversizedSourceFile',
  XML_ELEMENT_LIMIT_EXCEEDED: 'oversizedSourceFile',
}

export async function readOffice(bytes: Buffer, format: OfficeFormat): Promise<ReadBlocks> {
  const document = await OfficeParser.parseOffice(bytes, {
    fileType: format,
    allowRemoteAssets: false,
    extractAttachments: false,
    ignoreComments: true,
    ignoreHeadersAndFooters: true,
    ignoreSlideMasters: true,
    decompressionLimits,
  }).catch((error: Error & { officeIssue?: { code: string } }) => {
    throw new FileProblemError(problems[error.officeIssue?.code ?? ''] ?? 'unreadableSourceFile')
  })
  // Without them it is still a text.
  const [sheet = '', numbering = ''] =
    format === 'docx'
      ? await partsOfWord(bytes, ['word/styles.xml', 'word/numbering.xml']).catch(() => [])
      : []
  const styles = headingStyles(sheet)
  const marks = listMarks(document.content, format, new WordNumbers(numbering, sheet))
  const blocks: Block[] = []
  const setOff = new Map<Block, SetOffLine>()
  const tablePages = new Set<number>()
  let slides = 0
  /** The items that the next one may stand in. */
  let around: readonly ListMark[] = []

  const add = (node: OfficeContentNode, page: number | undefined) => {
    const mark = marks.get(node)
    const isPoint = mark?.mark === '-'
    const text = withMark(isPoint ? undefined : mark, textOf(node).trim())
    around = mark ? around.filter(({ level }) => level < mark.level) : []
    const depth = mark && around.length
    // Whoever pastes a whole text may get a single paragraph, in which lines merely break.
    if (page === undefined && text.length > longestPassage && text.split('\n').length > manyLines) {
      blocks.push(...text.split('\n').map((line) => ({ text: line })))
      return
    }
    // Some end a title with a mere break, and write on.
    const [, title, rest = ''] = titleAbove.exec(text) ?? []
    const line = title ?? text
    const point = asPoint(line)
    const block = { text: isPoint && point !== '' ? `- ${point.replace(/^- /, '')}` : point, page, depth }
    if (mark && isMarkdownItem(block.text)) around = [...around, mark]
    blocks.push(block, ...(title === undefined ? [] : [{ text: rest, page }]))
    if (line !== '' && (mark || isBold(node)))
      setOff.set(block, { text: line, isBold: isBold(node), size: sizeOf(node) })
  }

  const read = (node: OfficeContentNode, page?: number): void => {
    const level = styles.get(node.metadata?.style ?? '')
    switch (level === undefined ? node.type : 'heading') {
      case 'slide': {
        const from = blocks.length
        slides++
        for (const child of withTitleFirst(node.children ?? [])) read(child, slides)
        const [title, ...others] = blocks.splice(from).filter(({ text }) => text.trim() !== '')
        // What stands first on a slide names it, unless there is nothing else. One without a name goes on with the last.
        const isNamed = others.length > 0 && title && namesSlide(title.text)
        blocks.push(
          ...(title ? [isNamed ? { ...title, level: 1 } : { ...title, level: undefined }] : []),
          ...others,
        )
        return
      }
      case 'heading':
        blocks.push({
          text: withMark(marks.get(node), node.text || textOf(node)),
          level: level ?? node.metadata?.level ?? 1,
          page,
        })
        return
      case 'table':
        if (page !== undefined) tablePages.add(page)
        blocks.push({ text: tableOf(node, marks), page })
        return
      case 'list':
      case 'paragraph':
      case 'code':
        add(node, page)
        return
      case 'image':
      case 'break':
        return
      default:
        if (node.children?.length) for (const child of node.children) read(child, page)
        else blocks.push({ text: textOf(node), page })
    }
  }
  for (const node of document.content) read(node)
  return {
    blocks: withTrueNumbers(
      listsTogether(
        slides > 0
          ? withDepthsByNumber(withoutFooters(blocks))
          : withChapters(withBoldHeadings(withNumberedHeadings(blocks), setOff)),
      ),
    ),
    tablePages: [...tablePages],
    ...(slides > 0
      ? { unitKind: 'pages', unitCount: slides }
      : { unitKind: 'documentBlocks', unitCount: blocks.filter(({ text }) => text.trim()).length }),
  }
}

const manyLines = 20
const titleAbove = /^([^\n]{1,90}(?<![.,;:。，；：]))\n([^\n]{100}.*)$/s

const textsIn = ({ type, text = '', children = [], formatting }: OfficeContentNode): OfficeContentNode[] =>
  type === 'text' ? (text.trim() === '' ? [] : [{ type, text, formatting }]) : children.flatMap(textsIn)

const isBold = (node: OfficeContentNode) => textsIn(node).every(({ formatting }) => formatting?.bold === true)

const sizeOf = (node: OfficeContentNode) =>
  Math.max(...textsIn(node).map(({ formatting }) => Number.parseFloat(formatting?.size ?? '') || 0), 0)

/** Files have the parts of a slide in the order in which they were drawn. People begin at the top. */
function withTitleFirst(parts: readonly OfficeContentNode[]): readonly OfficeContentNode[] {
  const texts = parts.filter((part) => part.type !== 'table' && textOf(part).trim() !== '')
  const topOf = ({ bounds }: OfficeContentNode) => bounds?.y ?? Number.MAX_VALUE
  const title =
    texts.find(({ type }) => type === 'heading') ??
    texts.toSorted((one, other) => topOf(one) - topOf(other))[0]
  return title ? [title, ...parts.filter((part) => part !== title)] : parts
}

function textOf(node: OfficeContentNode): string {
  const { type, text = '', children = [], metadata } = node
  if (type === 'break') return metadata?.breakType === 'page' ? '' : '\n'
  if (metadata?.math) return formulaOf(text, metadata.math)
  if (text !== '' && !hasFormula(node)) return withSymbols(withPowers(text, children))
  return children.map(textOf).join(children.some(({ type }) => type === 'paragraph') ? ' ' : '')
}

const raised = '⁰¹²³⁴⁵⁶⁷⁸⁹'

/** In plain text x² would be x2. */
function withPowers(text: string, parts: readonly OfficeContentNode[]): string {
  if (
    !parts.some(({ formatting }) => formatting?.superscript) ||
    parts.map((part) => part.text).join('') !== text
  )
    return text
  return parts.reduce((whole, { text: part = '', formatting }) => {
    const isPower = formatting?.superscript && /^\d+$/.test(part) && /[\p{L}\p{N})]$/u.test(whole)
    return whole + (isPower ? part.replace(/\d/g, (digit) => raised[Number(digit)] as string) : part)
  }, '')
}

const hasFormula = ({ children = [] }: OfficeContentNode): boolean =>
  children.some((child) => child.metadata?.math !== undefined || hasFormula(child))

/** In TeX, between the signs that our lessons know. A single letter needs none. */
function formulaOf(tex: string, place: 'block' | 'inline'): string {
  if (!/[\\^_{]/.test(tex) || tex.includes('$')) return tex
  const formula = tex.trim().replace(matrix, '\\left$1$2\\right$3')
  return place === 'block' ? `$$${formula}$$` : `$${formula}$`
}

/** A matrix in brackets, which are as high as it is. */
const matrix = /([[(|])(\\begin\{matrix\}(?:(?!\\(?:begin|end)\b).)*\\end\{matrix\})([\])|])/gs

function tableOf(table: OfficeContentNode, marks: ReadonlyMap<OfficeContentNode, ListMark>): string {
  const wordsIn = (cell: OfficeContentNode) =>
    cell.children?.some((child) => marks.has(child))
      ? cell.children.map((child) => withMark(marks.get(child), textOf(child).trim())).join('\n')
      : textOf(cell)
  const rows = (table.children ?? []).map((row) =>
    (row.children ?? []).map((cell) =>
      wordsIn(cell)
        .trim()
        .replace(/\s*\n\s*/g, '<br>')
        .replace(/\s+/g, ' ')
        .replaceAll('|', '\\|'),
    ),
  )
  const [header, ...others] = rows.filter((row) => row.some((cell) => cell !== ''))
  if (!header) return ''
  return [header, header.map(() => '---'), ...others].map((row) => `| ${row.join(' | ')} |`).join('\n')
}
