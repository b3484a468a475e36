/** A line of print on a page of several. */
export interface LineOnPage {
  /** Its parts that stand apart from each other, such as a title and the number of the page. */
  readonly cells: readonly string[]
  /** At which edge of the page it stands, if it does: only there may it be a running head. */
  readonly edge: 'top' | 'bottom' | undefined
  /** Larger than what is written to be read. */
  readonly isLarge: boolean
}

interface WrittenPage {
  /** Its place in the file. */
  readonly number: number
  readonly lines: readonly LineOnPage[]
}

interface EdgeLine {
  /** Which page of those given, and which line of it. */
  readonly page: number
  readonly at: number
  readonly edge: 'top' | 'bottom'
  readonly isLarge: boolean
  /** Without the number of the page. */
  readonly words: string
  readonly hasNumber: boolean
}

const fewPages = 3
const manyPages = 8
/** The same large title may stand on a few slides. */
const leastShareOfLarge = 0.1
const pageWord = String.raw`(?:page|seite|página|pagina|стр\.|第)`
const inRoman = 'roman'
const roman = '(?=[xvi])x{0,3}(?:ix|iv|v?i{0,3})'
const around = String.raw`[-–—/\s]*`
const outOf = String.raw`\s*(?:页|頁)?(?:\s*(?:/|of|von|de|di|sur|van|из|共)\s*\d{1,4}\s*(?:页|頁)?)?`
const pageNumber = new RegExp(
  String.raw`^${around}(?:${pageWord}\s*)?((?:\p{L}{1,2}-)?)(?:(\d{1,4})${outOf}|${roman})${around}$`,
  'iu',
)
const betweenCells = new RegExp(String.raw`\s*[|•·]\s*|\s+(?=${pageWord}\s*\d{1,4}${outOf}$)`, 'iu')
/** Such as "Chapter 2: Waves", where the chapter itself is called "2 Waves". */
const partNumber = /^(?:\p{L}+ (?:\d+|\p{Lu}|[IVXLC]+)[.:：]|第.{1,3}[章节節篇])/u
const isQuestion = /[?？!！。]$/u
export const endsSentence = /[.!?。！？：:;；…]["”』」’)）]?\d{0,2}$/u

/** Whether the second line is the rest of a sentence in the first one, which may end a page. */
export function goesOn(before: string, after: string): boolean {
  return /^\p{Ll}/u.test(after) || (/^\p{Lo}/u.test(after) && !endsSentence.test(before))
}

/**
 * The lines that are to be read, by their places on each page. What page after page says at its edge is left out: the same
 * words, or a number that counts on. Whatever else differs, such as a date, is text, and words that stand nowhere else
 * are kept once. None of them comes in the middle of a sentence that goes on over the end of a page.
 */
export function linesToRead(pages: readonly WrittenPage[]): readonly (readonly number[])[] {
  const atEdges = edgeLines(pages)
  const isOften = (lines: readonly EdgeLine[]) =>
    new Set(lines.map(({ page }) => page)).size >=
    Math.max(fewPages, lines[0]?.isLarge ? pages.length * leastShareOfLarge : 0)
  // A title is larger than the head that repeats it.
  const groupedBy = (signs: (words: string) => string) =>
    [...Map.groupBy(atEdges, ({ words, isLarge }) => `${isLarge} ${signs(words)}`).values()].filter(isOften)
  const numbered = atEdges.filter(({ hasNumber }) => hasNumber)
  const alike = new Set([...numbered, ...groupedBy(shapeOf).flat()])
  const alikeOn = pages.map(() => new Map<number, EdgeLine>())
  for (const line of alike) alikeOn[line.page]?.set(line.at, line)

  const texts = pages.map(({ lines }, page) =>
    lines.map((line, at) => (alikeOn[page]?.has(at) ? '' : textOf(line))).filter(Boolean),
  )
  const isWithinSentence = ({ page, edge }: EdgeLine) => {
    const next = edge === 'top' ? page : page + 1
    return goesOn(texts[next - 1]?.at(-1) ?? '.', texts[next]?.[0] ?? '')
  }
  // On letters or minutes, one a page, stands what belongs to each, such as who has signed it.
  const endText = (lines: readonly EdgeLine[]) =>
    !lines.some(isWithinSentence) &&
    lines.filter(({ page }) => endsSentence.test(texts[page]?.at(-1) ?? '')).length > lines.length / 2
  const running = new Set([
    ...numbered,
    ...groupedBy(signsOf)
      .filter((lines) => !endText(lines))
      .flat(),
  ])

  const said = signsOf(texts.flat().join(''))
  const known = new Set<string>()
  const isSpare = (line: EdgeLine | undefined) => {
    if (!line || !running.has(line)) return false
    const signs = signsOf(line.words)
    const isKnown = known.has(signs) || said.includes(signsOf(line.words.replace(partNumber, '')))
    known.add(signs)
    return isKnown
  }
  return pages.map(({ lines }, page) => {
    const own = alikeOn[page]
    const places = [...lines.keys()].filter((at) => !isSpare(own?.get(at)))
    const isMoved = (edge: 'top' | 'bottom') => (at: number) => {
      const line = own?.get(at)
      return line?.edge === edge && isWithinSentence(line)
    }
    const ends = (at: number) =>
      !own?.has(at) && endsSentence.test(textOf(lines[at])) && /^[\p{Lu}\p{Lo}]/u.test(textOf(lines[at + 1]))
    return moved(moved(places, isMoved('top'), places.find(ends)), isMoved('bottom'), places.findLast(ends))
  })
}

const textOf = (line: LineOnPage | undefined) => line?.cells.join(' ').trim() ?? ''

/** Behind another one. */
function moved(
  places: readonly number[],
  isMoved: (at: number) => boolean,
  behind?: number,
): readonly number[] {
  if (behind === undefined) return places
  const others = places.filter((at) => !isMoved(at))
  return others.toSpliced(others.indexOf(behind) + 1, 0, ...places.filter(isMoved))
}

function edgeLines(pages: readonly WrittenPage[]): readonly EdgeLine[] {
  const lines = pages.flatMap(({ number, lines }, page) =>
    lines.flatMap(({ cells, edge, isLarge }, at) => {
      const parts = cells.flatMap((cell) => cell.trim().split(betweenCells)).filter(Boolean)
      const mayRun = edge && /[\p{L}\p{N}]/u.test(parts.join('')) && !isQuestion.test(parts.at(-1) ?? '')
      const ways = parts.map((part) => (isLarge ? [] : waysToNumber(part, number, parts.length === 1)))
      return mayRun ? [{ page, at, edge, isLarge, parts, ways }] : []
    }),
  )
  // Plates have no number, and change the way from it to the place in the file.
  const pagesOf = new Map<string, Set<number>>()
  for (const { page, ways } of lines)
    for (const way of ways.flat()) pagesOf.getOrInsertComputed(way, () => new Set()).add(page)
  const enough = Math.max(fewPages, Math.min(pages.length * 0.3, manyPages))
  const isUsual = (way: string) => (pagesOf.get(way)?.size ?? 0) >= (way === inRoman ? fewPages : enough)
  return lines.map(({ parts, ways, ...line }) => {
    const words = parts.filter((_, at) => !ways[at]?.some(isUsual))
    return { ...line, words: words.join(' '), hasNumber: words.length < parts.length }
  })
}

/** By which a part of a line may be the number of its page. Some begin anew in each chapter, and then stand alone. */
function waysToNumber(part: string, page: number, isAlone: boolean): string[] {
  const found = pageNumber.exec(part)
  if (!found) return []
  const [, chapter = '', number] = found
  return [number ? `${chapter}${Number(number) - page}` : inRoman, ...(isAlone ? ['alone'] : [])]
}

/** Whatever has read a scanned page takes the same signs for others on the next. */
const signsOf = (words: string) => words.replace(/[\p{P}\s]/gu, '').toLowerCase()
const shapeOf = (words: string) => signsOf(words).replace(/\d+/g, '#')
