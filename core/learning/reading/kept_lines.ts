import { beginsPoint } from './list_points.ts'

/** In columns, of which a Chinese sign takes two. No program wraps a text to less, and none leaves longer lines. */
const narrowestWrap = 60
const widestWrap = 120
/** Of the widest line: the next word had no room there. Once that is the rule, some may be shorter. */
const filled = 0.85
const mostlyFilled = 0.7
/** Verses are shorter, and few begin with a small letter. */
const longVerse = 45

const isWide = (sign = '') => /[\u2e80-\uffef]/.test(sign)
const widthOf = (text: string) => text.length + (text.match(/[\u2e80-\uffef]/g)?.length ?? 0)

const hasListing = /^[ \t]*(?:`{3,}|~{3,})|\$\$/m
const isRuleOfTable = (line: string) => line.includes('|') && /^[ \t:|-]+$/.test(line)
/** In Markdown, whatever stands above it. Other numbers do so only in a list. */
const beginsAnew = /^\s*(?:(?:[-*+]|1[.)])\s|[<>|]|#{1,6}\s|(?:=+|-+)\s*$)/
const isItem = /^\s*(?:[-*+]|\d{1,9}[.)])\s/
const isKept = /(?: {2}|\\)$/

/**
 * Verses, words to learn and addresses end their lines where their author wants it, and Markdown would make one line of them.
 * What a program has merely wrapped flows.
 */
export function withLinesKept(text: string): string {
  const lines = text.split('\n')
  if (lines.length < 2 || hasListing.test(text) || lines.some(isRuleOfTable)) return text
  const flowing = flowingLines(lines)
  const list = lines.findIndex((line, at) => isItem.test(line) && (at === 0 || beginsAnew.test(line)))
  return lines
    .map((line, at) => {
      const last = lines[at - 1]
      if (last === undefined) return line
      if (flowing.has(at))
        return isWide(last.trimEnd().at(-1)) && isWide(line.trim()[0]) ? line.trim() : `\n${line}`
      const isNextItem = list >= 0 && at > list && isItem.test(line)
      if (isNextItem || beginsAnew.test(line) || isKept.test(last)) return `\n${line}`
      const isParagraph = line.startsWith('\u3000') || Math.max(widthOf(last), widthOf(line)) > widestWrap
      return `${isParagraph ? '\n\n' : '  \n'}${line}`
    })
    .join('')
}

/** Those that go on with the one above, by their places. */
export function flowingLines(lines: readonly string[]): ReadonlySet<number> {
  const widths = lines.map((line) => widthOf(line.trim()))
  const widest = widths.reduce((one, other) => Math.max(one, other), 0)
  const mayBeFilled = widest >= narrowestWrap && widest <= widestWrap
  const mayFlow = [...lines.entries()].filter(
    ([at, line]) => at > 0 && !beginsPoint(line) && !beginsAnew.test(line),
  )
  const goingOn = (share: number) =>
    mayFlow.flatMap(([at, line]) => {
      const above = widths[at - 1] as number
      const [word = ''] = line.trim().split(/\s/, 1)
      const room = isWide(word[0]) ? 2 : word.length + 1
      const isFilled = mayBeFilled && above + room > widest * share
      return isFilled || (above >= longVerse && /^\p{Ll}/u.test(word)) ? [at] : []
    })
  return new Set(goingOn(filled).length < mayFlow.length / 2 ? [] : goingOn(mostlyFilled))
}
