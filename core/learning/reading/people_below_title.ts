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

/** Some words, and none of them ever begins small. */
export function isPerson(text: string, blocks: readonly Block[]): boolean {
  const words = text.split(' ')
  if (words.length < 2 || words.length > 4 || !words.every((word) => /^\p{Lu}[\p{L}.’'-]*$/u.test(word)))
    return false
  const small = new Set(blocks.flatMap((block) => block.text.match(/(?<!\p{L})\p{Ll}+/gu) ?? []))
  return !words.some((word) => small.has(word.toLowerCase()))
}
