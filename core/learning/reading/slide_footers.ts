import type { Block } from './read_material.ts'

const fewestSlides = 5
const longestFooter = 120

/** Who holds the rights, or the name of the course, stands on each slide. It is no text to learn from. */
export function withoutFooters(blocks: readonly Block[]): readonly Block[] {
  const slides = new Set(blocks.map(({ page }) => page)).size
  const pages = new Map<string, Set<number | undefined>>()
  for (const { text, level, page } of blocks) {
    if (level !== undefined || text.trim() === '' || text.length > longestFooter) continue
    const line = shapeOf(text)
    pages.set(line, (pages.get(line) ?? new Set()).add(page))
  }
  const isFooter = ({ text, level }: Block) =>
    level === undefined && (pages.get(shapeOf(text))?.size ?? 0) >= Math.max(fewestSlides, slides / 3)
  return blocks.filter((block) => !isFooter(block))
}

const shapeOf = (text: string) => text.replace(/^- |\s+|\d+/g, '')
