import { type Line, usualStepOf } from './pdf_lines.ts'

/** Letters of a font that has more of them than this are for reading, not for titles. */
const shareOfBody = 0.12
const longestTitle = 90
/** Some programs cut a font into many, each with a few of its signs: then fonts say nothing. */
const mostFonts = 45

interface Page {
  readonly lines: readonly Line[]
}

/** They are larger, or stand apart in a font of their own, as in papers. */
export function titleFinder(
  pages: readonly Page[],
  isLarge: (line: Line) => boolean,
): (lines: readonly Line[]) => ReadonlySet<Line> {
  const bodyFonts = bodyFontsOf(pages)
  const fontCount = new Set(pages.flatMap(({ lines }) => lines.flatMap((line) => line.fonts))).size
  const setOff = new Set(
    fontCount > mostFonts ? [] : pages.flatMap(({ lines }) => linesSetOff(lines, bodyFonts)),
  )
  // In a picture there are words in such fonts too.
  const numbered = [...setOff].filter(({ text }) => /^(?:\d+|[A-Z])(?:\.\d+)*\.?\s/.test(text))
  const fonts = new Set((numbered.length > 2 ? numbered : [...setOff]).flatMap((line) => line.fonts))
  const isTitle = (line: Line) =>
    !line.isSpread &&
    !line.isRow &&
    (isLarge(line) || (setOff.has(line) && line.fonts.some((font) => fonts.has(font))))
  return (lines) => new Set(lines.filter(isTitle))
}

function bodyFontsOf(pages: readonly Page[]): ReadonlySet<string> {
  const letters = new Map<string, number>()
  let all = 0
  for (const { fonts, text } of pages.flatMap(({ lines }) => lines)) {
    all += text.length
    for (const font of fonts) letters.set(font, (letters.get(font) ?? 0) + text.length)
  }
  return new Set([...letters].filter(([, count]) => count > all * shareOfBody).map(([font]) => font))
}

function linesSetOff(lines: readonly Line[], bodyFonts: ReadonlySet<string>): Line[] {
  const isForReading = ({ fonts }: Line) => fonts.some((font) => bodyFonts.has(font))
  const usualStep = usualStepOf(lines)
  return lines.filter((line, at) => {
    const [last, next] = [lines[at - 1], lines[at + 1]]
    if (line.isRow || isForReading(line) || !next || !isForReading(next)) return false
    const step = last ? line.base - last.base : -1
    const isApart = step < 0 || step > usualStep * 1.15
    return isApart && line.text.length <= longestTitle && looksLikeTitle.test(line.text)
  })
}

/** It begins as one, has a word in it, and no sign ends it. Listings have numbers before their lines, too. */
const looksLikeTitle =
  /^(?!\d+ \p{Ll})(?=.*(?:\p{L}{3}|\p{Script=Han}{2}))[\p{Lu}\p{N}\p{Script=Han}“"§].*[\p{L}\p{N})）?？]$/u
