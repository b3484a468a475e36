import type { Block } from './read_material.ts'

const longestHeading = 90
const fewestHeadings = 3
const mostLevels = 3
const endsText = /[.。,，;；!！]$/

export interface BoldLine {
  readonly text: string
  /** In points, if it has one of its own. */
  readonly size: number
}

/** Whoever knows no styles makes a line bold, and writes on below it. */
export function withBoldHeadings(blocks: readonly Block[], bold: ReadonlyMap<Block, BoldLine>): Block[] {
  const written = blocks.filter(({ text }) => text.trim() !== '')
  const headings = new Map<Block, BoldLine>()
  for (const [at, block] of written.entries()) {
    const line = bold.get(block)
    const next = written[at + 1]
    const isHeading = line && line.text.length <= longestHeading && !endsText.test(line.text)
    if (isHeading && next && !bold.has(next) && next.text.length > line.text.length) headings.set(block, line)
  }
  const known = written.filter(({ level }) => level !== undefined)
  if (headings.size < fewestHeadings || known.length > headings.size / 2) return [...blocks]
  const sizes = [...new Set([...headings.values()].map(({ size }) => size))].sort((one, other) => other - one)
  return blocks.map((block) => {
    const line = headings.get(block)
    return line
      ? { ...block, text: line.text, level: Math.min(sizes.indexOf(line.size) + 1, mostLevels) }
      : block
  })
}
