import { type Line, middle, usualStepOf } from './pdf_lines.ts'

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
  // The words of a picture may be small.
  const usualSize = middle(pages.flatMap(({ lines }) => lines.map(({ size }) => size)))
  const fontCount = new Set(pages.flatMap(({ lines }) => lines.flatMap((line) => line.fonts))).size
  const setOff = new Set(
    fontCount > mostFonts
      ? []
      : pages
          .flatMap(({ lines }) => linesSetOff(lines, bodyFonts))
          .filter(({ size }) => size > usualSize * 0.7),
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

const date = /^(?:\p{L}{3,9}\.? \d{1,2}, \d{4}|\d{1,2}\.? \p{L}{3,9} \d{4}|\d{4} ?[年./-].{1,8})$/u
/** Such as "By A. Reed", "T. HILL, ADA B. REED", "Ada B. Reed Sea Laboratories", and what else papers say of themselves. */
const author =
  /^(?:CR Categor|Categories and|General Terms|Key ?words|关键词)|\p{Lu}\. ?\p{Lu}\p{Ll}+ .*(?:Universit|Institut|Laborator)|^[Bb]y \p{Lu}|^(?:\p{Lu}\p{Ll}+ ){5,}\p{Lu}\p{Ll}+$|(?:^|[\s,])\p{Lu}\. ?\p{Lu}\p{L}+,|, \p{Lu}\p{L}+ \p{Lu}\. ?\p{Lu}/u
/**
 * An index has a letter above each of its parts. Formulas are large, too, and so are sentences on slides, the names of authors
 * and the numbers of figures.
 */
export function namesPart(text: string): boolean {
  const hasWord =
    /\p{Script=Han}|(?!(\p{Lu})\1+(?!\p{L}))\p{Lu}{2}|(?![B-DF-HJ-NP-TV-XZb-df-hj-np-tv-xz]+\b)\p{L}{3}/u.test(
      text,
    )
  return (
    hasWord &&
    !/[.…·]{4}|-{3}|^[^(（]{3,}[)）]|，.*，|[−∂∫∑√±≫≪]/.test(text) &&
    !date.test(text) &&
    !author.test(text) &&
    !/^(?:(?:Table|Fig(?:ure|\.)|图|表) ?\d+[\d.-]*$|(?:\p{Lu}\. ?){2,4}\p{Lu}\p{L}|\p{Ll}\S*(?: \S+){4}|(?:\S+ ){12}.*\.$)/u.test(
      text,
    ) &&
    /^(?!\p{Ll}.*[.,;]$|\p{Ll}+(?: \d+)?$|\p{Ll}\s|[(（]\s)[\p{L}\p{N}“"‘'(（《「§¿¡#][^=]*[^=，。；]$/u.test(
      text,
    )
  )
}

/** In a text they belong to the part in which they stand. */
export const isTheorem =
  /^(?:theorem|lemma|corollary|proposition|proof|definition|定理|引理|推论|定义|证明) ?\d/i
