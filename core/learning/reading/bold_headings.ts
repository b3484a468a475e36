import { isPerson } from './people_below_title.ts'
import type { Block } from './read_material.ts'

const longestHeading = 90
const fewestHeadings = 3
const mostLevels = 3
const endsText = /[.。,，;；!！]\$?$/

/** A formula may stand in the middle of a page like a title. */
const hasWords = (text: string) =>
  /\p{Script=Han}{2}|\p{L}{3}/u.test(text.replace(/\${1,2}[^$]+\${1,2}/g, ''))

const isTitle = (text: string) => text.length <= longestHeading && !endsText.test(text) && hasWords(text)

/** Between a title and its text stands who wrote it. */
const isAuthorOf = (title: Block, line: SetOffLine, blocks: readonly Block[]) =>
  title.text.length > line.text.length * 1.2 && isPerson(line.text, blocks)

export interface SetOffLine {
  readonly text: string
  /** Else it is a point, and has text of its own below it. */
  readonly isBold: boolean
  /** In points, if it has one of its own. */
  readonly size: number
}

/** Whoever knows no styles makes a line bold or a point, and writes on below it. */
export function withBoldHeadings(all: readonly Block[], lines: ReadonlyMap<Block, SetOffLine>): Block[] {
  const blocks = withTitlesForAuthors(all, lines)
  const written = blocks.filter(({ text }) => text.trim() !== '')
  const headings = new Map<Block, SetOffLine>()
  for (const [at, block] of written.entries()) {
    const line = lines.get(block)
    const [last, next] = [written[at - 1], written[at + 1]]
    if (
      !line ||
      !isTitle(line.text) ||
      !next ||
      lines.get(next)?.isBold ||
      next.text.length <= line.text.length
    )
      continue
    // To write an answer on.
    if (/^[_\s]+$/.test(next.text)) continue
    const isAlone =
      (last === undefined || !lines.has(last)) && !lines.has(next) && next.text.length > longestHeading
    const isAuthor =
      last && isTitle(last.text) && next.text.length > longestHeading && isAuthorOf(last, line, blocks)
    if (isAuthor) headings.set(last, { ...line, text: last.text })
    else if (line.isBold || isAlone) headings.set(block, line)
  }
  const known = written.filter(({ level }) => level !== undefined)
  if (headings.size < fewestHeadings || known.length > headings.size) return [...blocks]
  const sizes = [...new Set([...headings.values()].map(({ size }) => size))].sort((one, other) => other - one)
  return blocks.map((block) => {
    const line = headings.get(block)
    return line
      ? { ...block, text: line.text, level: Math.min(sizes.indexOf(line.size) + 1, mostLevels) }
      : block
  })
}

/** Some give the author the style of a heading, and not the title above. */
function withTitlesForAuthors(
  blocks: readonly Block[],
  lines: ReadonlyMap<Block, SetOffLine>,
): readonly Block[] {
  const levels = new Map<Block, number | undefined>()
  for (const [at, author] of blocks.entries()) {
    const title = blocks[at - 1]
    const line = { text: author.text.trim(), isBold: true, size: 0 }
    const isTitled = title && title.level === undefined && lines.get(title)?.isBold && isTitle(title.text)
    if (author.level === undefined || !isTitled || !isAuthorOf(title, line, blocks)) continue
    levels.set(title, author.level).set(author, undefined)
  }
  return levels.size === 0
    ? blocks
    : blocks.map((block) => (levels.has(block) ? { ...block, level: levels.get(block) } : block))
}
