import { besideText, sizeOf } from './numbered_headings.ts'
import type { Block } from './read_material.ts'

/** Between the title of a paper and its first part stand people and places, in large letters. */
export function peopleIn(early: readonly Block[]): ReadonlySet<Block> {
  const large = early.filter(
    ({ page, level, text }) => page === 1 && level !== undefined && !/^(?:\p{N}|第|[(（])/u.test(text),
  )
  const largest = Math.max(...large.map(sizeOf))
  return new Set(
    large.filter((block) => sizeOf(block) < largest * 0.8 && !besideText.test(block.text.trim())),
  )
}
