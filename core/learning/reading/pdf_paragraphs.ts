import { beginsClause } from '../../../protocol/clause_start.ts'
import { isChapterHeading } from './chapter_heading.ts'
import { formulaParts } from './formula_parts.ts'
import { withFormulasInPlace } from './late_formulas.ts'
import { asPoint, beginsPoint } from './list_points.ts'
import { withoutFurniture } from './pdf_furniture.ts'
import { areaOf, gapInWord, joined, type Line, type LinesOfPage, middle, usualStepOf } from './pdf_lines.ts'
import { isTheorem, namesPart, titleFinder } from './pdf_titles.ts'
import { isPerson } from './people_below_title.ts'
import { around, type Block } from './read_material.ts'

export interface PageLines extends LinesOfPage {
  readonly number: number
}

export interface PdfBlock extends Block {
  /** The size of its letters. */
  readonly size?: number
  /** Its last line reaches the edge, and no sign ends it: the sentence goes on in another column or on another page. */
  readonly isOpen?: boolean
  readonly hasBullet?: boolean
}

const longestHeading = 120
/** With a number before it, or at the beginning, it is one all the same. */
const longestNumbered = 200
const numbered = /^(?:§ ?)?(?:\d{1,2}(?:\.\d{1,2})*\.?|[IVX]{1,5}\.|[A-H] ?\.) ?[\p{Lu}\p{Script=Han}]/u
/** Whoever has read a scanned page by its looks has another size for each line. */
const manySizes = 50
const manySizesOfOne = 7
const mostLevels = 3

/** A PDF knows only where letters stand. Paragraphs and headings are what they look like. */
export function paragraphsOf(pages: readonly PageLines[]): PdfBlock[] {
  const body = usualSize(pages)
  const forReading = sizesForReading(pages)
  const isLarge = ({ size }: Line) => Math.round(size) > body * 1.15 && !forReading.has(Math.round(size))
  const cleaned = withoutFurniture(pages, isLarge)
  const larger = [
    ...new Set(cleaned.flatMap(({ lines }) => lines.filter(isLarge).map(({ size }) => Math.round(size)))),
  ].sort((one, other) => other - one)
  const titlesOf = titleFinder(cleaned, isLarge)
  const sizes = new Set(cleaned.flatMap(({ lines }) => lines.map(({ size }) => size.toFixed(1))))
  const fonts = new Set(cleaned.flatMap(({ lines }) => lines.flatMap((line) => line.fonts)))
  const areExact = sizes.size < (fonts.size === 1 ? manySizesOfOne : manySizes)
  const known = new Map<string, number>()
  if (!areExact)
    for (const word of cleaned.flatMap(({ lines }) => lines.flatMap(({ text }) => wordsIn(text))))
      known.set(word, (known.get(word) ?? 0) + 1)
  const usualEdge = middle(cleaned.map(({ lines }) => Math.max(0, ...lines.map(({ right }) => right))))
  const blocks = cleaned.flatMap((page) => {
    const usualStep = usualStepOf(page.lines)
    const titles = titlesOf(page.lines)
    const edgeOf = edgesOf(page, usualEdge)
    const isSlide = page.width > page.height * 1.2 || body >= sizeOnSlides
    const own = groupsOf(page.lines, { usualStep, edgeOf, isSlide, isTitle: (line) => titles.has(line) }).map(
      (lines): PdfBlock => {
        const [first] = lines as [Line]
        const last = lines.at(-1) as Line
        const written = asPoint(lines.reduce(continued, '')).replace(beginsMarkdown, '\\$&')
        const text = areExact
          ? written
          : written.replace(gapInWord, '').replace(/(?<=[(（“]) | (?=[)）”])/g, '')
        const isNumbered = numbered.test(text)
        const isShort = text.length <= (isNumbered || page.number < 3 ? longestNumbered : longestHeading)
        const isHeading =
          titles.has(first) &&
          isShort &&
          namesPart(text) &&
          (isSlide || !isTheorem.test(text)) &&
          (areExact ||
            page.number === 1 ||
            ((isNumbered || first.size > body * 1.4) &&
              !/[,，;；]|如下$/.test(text) &&
              hasKnownWord(text, known)))
        const depth = isLarge(first) ? larger.indexOf(Math.round(first.size)) : larger.length
        const level = isHeading ? Math.min(depth + 1, mostLevels) : isChapterHeading(text) ? 1 : undefined
        const isOpen =
          !last.isRow && !endsSentence.test(text) && last.right > edgeOf(last) - last.size * widestGap
        return {
          text,
          level,
          page: page.number,
          area: areaOf(lines, page),
          size: first.size,
          isOpen,
          hasBullet: hasBullet(first),
        }
      },
    )
    const placed = page.hasColumns ? own : withFormulasInPlace(own)
    return isSlide ? withOneTitle(placed) : page.number === 1 ? withTitleFirst(placed) : placed
  })
  return withoutTornSentences(withoutNames(blocks), body * 1.35).flatMap(abstractApart)
}

/** The plus of a formula would become a bullet. */
const beginsMarkdown = /^[+#>](?=\s)/

const wordsIn = (text: string) => text.toLowerCase().match(/[a-z]{4,}/g) ?? []

/** What was read from a formula or a picture, such as "NakeT", stands nowhere else. */
function hasKnownWord(text: string, known: ReadonlyMap<string, number>): boolean {
  const signs = text.match(/\p{Script=Han}/gu)?.length ?? 0
  return signs > 1 ? signs < mostSigns : wordsIn(text).some((word) => (known.get(word) ?? 0) > 1)
}
const mostSigns = 26

/** Nobody reads a book in such letters. */
const sizeOnSlides = 18

/** On a slide much is large, and the topmost of the largest names it. */
function withOneTitle(blocks: readonly PdfBlock[]): readonly PdfBlock[] {
  const large = blocks.filter(({ level }) => level !== undefined)
  const largest = Math.max(...large.map(({ size = 0 }) => size))
  const titles = large.filter(({ size = 0 }) => size > largest * 0.85)
  const top = Math.min(...titles.map(({ area }) => area?.top ?? 1))
  return blocks.map((block) =>
    block.level === undefined || block.area?.top === top ? block : { ...block, level: undefined },
  )
}

/** Journals may write the title of a paper, with what stands below it, behind the columns. */
function withTitleFirst(blocks: readonly PdfBlock[]): readonly PdfBlock[] {
  const largest = Math.max(...blocks.map(({ size = 0, level }) => (level === undefined ? 0 : size)))
  const at = blocks.findIndex(({ size, level }) => level !== undefined && size === largest)
  const tops = blocks
    .slice(0, Math.max(0, at))
    .filter(({ level, text }) => level !== undefined || text.length > longestHeading)
  const top = Math.min(...tops.map(({ area }) => area?.top ?? 1))
  const isAbove = ({ area }: PdfBlock) => (area?.bottom ?? 1) <= top
  if (tops.length === 0 || !isAbove(blocks[at] as PdfBlock)) return blocks
  const end = blocks.findIndex((block, index) => index > at && !isAbove(block))
  const head = blocks.slice(at, end < 0 ? undefined : end)
  return [...head, ...blocks.filter((block) => !head.includes(block))]
}

const fewestNames = 3
const hasNumber = /^(?:\p{N}|[IVX]+\.|[一二三四五六七八九十]+[、.])/u

/** On a title page stand authors, places and dates, as large as titles and one below the other. The first names it. */
function withoutNames(blocks: readonly PdfBlock[]): PdfBlock[] {
  const isName = ({ page, level, text }: PdfBlock) =>
    page === 1 && level !== undefined && !hasNumber.test(text) && !isChapterHeading(text)
  const names = new Set<PdfBlock>()
  let run: PdfBlock[] = []
  for (const block of blocks) {
    run = isName(block) ? [...run, block] : []
    if (run.length < fewestNames) continue
    const top = Math.min(...run.map(({ level = mostLevels }) => level))
    const title = run.filter(({ level }) => level === top)
    for (const each of run) if (title.length > 1 || each !== title[0]) names.add(each)
  }
  const [title, person] = blocks.filter(isName)
  const isBelow = person && title && blocks.indexOf(person) === blocks.indexOf(title) + 1
  if (isBelow && (title.level ?? 0) < (person.level ?? 0) && isPerson(person.text, blocks)) names.add(person)
  return blocks.map((block) => (names.has(block) ? { ...block, level: undefined } : block))
}

/** Papers write "Abstract" in front of it, on the same line. */
function abstractApart(block: PdfBlock): PdfBlock[] {
  const [whole = '', title = '', text = ''] =
    /^(abstract|摘 ?要)(?: ?[-—–:：.] ?)(.{100}.*)$/is.exec(block.text) ?? []
  return whole && block.level === undefined
    ? [
        { text: title, level: mostLevels, page: block.page },
        { ...block, text },
      ]
    : [block]
}

const fewWords = 4
/** A large letter and some capitals open the text of a paper. */
const hasInitial = /^\p{Lu}+ \p{Lu}{2,} \p{Ll}/u
const goesOnBelow = /^(?:\p{Ll}|\[\d|[,;)])(?:\S*\s+){8}/u

/** Whatever has read a scanned page takes some of its lines for larger than others. */
function withoutTornSentences(blocks: readonly PdfBlock[], largest: number): PdfBlock[] {
  const whole: PdfBlock[] = []
  for (const block of blocks) {
    const last = whole.at(-1)
    const isTorn =
      last?.level !== undefined &&
      block.level === undefined &&
      block.page === last.page &&
      ((last.size ?? 0) < largest || hasInitial.test(last.text)) &&
      !/^[\dA-Z][\d.]*\s/.test(last.text) &&
      last.text.split(' ').length >= fewWords &&
      goesOnBelow.test(block.text)
    if (isTorn)
      whole[whole.length - 1] = {
        ...block,
        text: continuedText(last.text, block.text),
        area: around(last.area, block.area),
      }
    else whole.push(block)
  }
  return whole
}

const endsSentence = /[.!?。！？：:;；]["”』」’)）]?\d{0,2}$/
/** In letters: a long word has gone to the next line. */
const widestGap = 6

function continued(whole: string, { text: line, isRow }: Line): string {
  if (isRow && whole !== '') return `${whole}\n${line}`
  return continuedText(whole, line)
}

/** A hyphen before a capital, as in "pre-Roman", belongs to the word, and so does the first one of "hand-in-hand". */
export function continuedText(whole: string, next: string): string {
  if (!/\p{L}[-\u00ad]$/u.test(whole) || !/^\p{L}/u.test(next)) return joined(whole, next)
  return /^(?!(?:in|of|to|by|and|on|up|the)-)\p{Ll}/u.test(next) ? whole.slice(0, -1) + next : whole + next
}

/** Where listings take more room than the text, that is larger than most. */
function sizesForReading(pages: readonly PageLines[]): ReadonlySet<number> {
  const lines = pages.flatMap((page) => page.lines)
  const lettersIn = (some: readonly Line[]) =>
    some.reduce((sum, { text }) => sum + text.length + (text.match(/\p{Script=Han}/gu)?.length ?? 0), 0)
  const all = lettersIn(lines)
  return new Set(
    [...Map.groupBy(lines, ({ size }) => Math.round(size))]
      .filter(([, own]) => lettersIn(own) > all * 0.25 && lettersIn(own) > own.length * longLine)
      .map(([size]) => size),
  )
}

/** On average. Titles are shorter. */
const longLine = 32

/** In which most of the text is set. */
function usualSize(pages: readonly PageLines[]): number {
  const letters = new Map<number, number>()
  for (const { size, text } of pages.flatMap(({ lines }) => lines))
    letters.set(Math.round(size), (letters.get(Math.round(size)) ?? 0) + text.length)
  return [...letters].sort(([, one], [, other]) => other - one)[0]?.[0] ?? 0
}

/** How far the lines reach that stand above and below one. A slide may have none that is full. */
function edgesOf({ lines, hasColumns, width }: PageLines, usualEdge: number): (line: Line) => number {
  const known = new Map<string, number>()
  return ({ left, right, size }) => {
    const key = `${Math.round(left / 10)} ${Math.round(right / 10)}`
    const find = () => {
      const column = lines
        .filter((other) => Math.abs(other.left - left) < size * 3)
        .map((other) => other.right)
      const end = middle(column.toSorted((one, other) => one - other).slice(Math.floor(column.length / 3)))
      // A title or an abstract may stand across two of them.
      const isFull =
        column.filter((other) => Math.abs(other - end) < size * 0.6).length > column.length * 0.35
      if (isFull && column.length >= fullColumn) return Math.max(end, right)
      const ends = lines
        .filter((other) => other.left < right && other.right > left)
        .map((other) => other.right)
        .toSorted((one, other) => other - one)
      // Numbers, pictures and formulas stand further out than the text.
      const edge = ends.find((end, at) => end - (ends[at + linesAtEdge - 1] ?? 0) < size * 0.5)
      // Letters and forms have few full lines, but mostly margins of the same width.
      const mirrored = width - Math.min(...lines.map((other) => other.left))
      if (!hasColumns && ends.some((end) => Math.abs(end - mirrored) < size * 1.5))
        return Math.max(mirrored, edge ?? 0, right)
      return edge ?? Math.max(right, ends[0] ?? 0, hasColumns ? 0 : usualEdge)
    }
    return known.getOrInsertComputed(key, find)
  }
}

const linesAtEdge = 3
const fullColumn = 8

interface Page {
  readonly usualStep: number
  readonly isSlide: boolean
  readonly edgeOf: (line: Line) => number
  readonly isTitle: (line: Line) => boolean
}

function groupsOf(lines: readonly Line[], page: Page): Line[][] {
  const groups: Line[][] = []
  const parts = formulaParts(lines)
  for (const line of lines) {
    const group = groups.at(-1)
    const last = group?.at(-1)
    const goesOn =
      group &&
      last &&
      (parts.has(line) ||
        (page.isTitle(last) === page.isTitle(line) &&
          (page.isTitle(line) ? continuesHeading(line, last) : !beginsAnew(line, last, group, page))))
    if (goesOn) group.push(line)
    else groups.push([line])
  }
  return groups
}

/** A long one takes two lines. */
function continuesHeading(line: Line, last: Line): boolean {
  const step = line.base - last.base
  const isTorn = /\p{L}-$/u.test(last.text) && /^\p{Ll}/u.test(line.text)
  // On a scanned page each line has a size of its own.
  const isLong = last.text.length > longLine
  const isAlike = Math.abs(line.size - last.size) < last.size * (isTorn ? 0.2 : isLong ? 0.1 : 0.05)
  const isNext =
    /^(\d+(\.\d+)*\.?|[A-Z]\.\d+)\s/.test(line.text) || isChapterHeading(line.text) || beginsPoint(line.text)
  // The rest of a title is no longer than its first line.
  const isText = namesSection(last) && line.right > last.right + line.size * 3
  return isAlike && step > 0 && step < last.size * 1.7 && !isNext && !isText
}

/** A chapter, by its number. */
const pointsAt = / (?:in|see|of|to|from|by|and|with|until)$/i

/** Such as "III. RELATED WORK", which may fill its line. */
const numberedInCapitals = /^(?:[IVX]{1,5}\.|\d{1,2}(?:\.\d{1,2})*\.?) \P{Ll}{8,}$/u

/** Whatever has read a scanned page may not see the room above it. */
const beginsSection = /^\d{1,2}(?:\.\d{1,2}){1,3} ?[\p{Lu}\p{Script=Han}]/u
const numberedInChinese = /^\d{1,2}(?:\.\d{1,2}){1,3} ?\p{Script=Han}{2,12}$/u
const namesSection = ({ text }: Line) => numberedInChinese.test(text.replace(gapInWord, ''))
/** Nobody writes a point of such length and no sign behind it. */
const isLongChinese = (text: string) =>
  /[\p{Script=Han}，、]$/u.test(text) && (text.match(/\p{Script=Han}/gu)?.length ?? 0) > 27

/** Other signs may stand for something else, as in a formula. */
const hasBullet = ({ text }: Line) => text.startsWith('•')

function beginsAnew(
  line: Line,
  last: Line,
  group: readonly Line[],
  { usualStep, edgeOf, isSlide }: Page,
): boolean {
  const step = line.base - last.base
  if (isChapterHeading(last.text) || (isChapterHeading(line.text) && !pointsAt.test(last.text))) return true
  if (numberedInCapitals.test(last.text) && /\p{Ll}/u.test(line.text)) return true
  if (namesSection(last) || (beginsSection.test(line.text) && endsSentence.test(last.text))) return true
  if (step < 0 || step > usualStep * 1.4 || Math.abs(line.size - last.size) > last.size * 0.12) return true
  if (line.isRow || last.isRow) return line.isRow !== last.isRow
  if (isSlide && standsApart(line, last)) return true
  if (hasBullet(line) || beginsClause(line.text, last.text)) return true
  const edge = edgeOf(last)
  if (beginsPoint(line.text) && (beginsPoint(group[0]?.text ?? '') || isShort(last, line, edge))) return true
  // The first line of a paragraph stands further in, or the last one has ended before the edge.
  const inner = Math.min(...group.slice(1).map(({ left }) => left), last.left)
  const isIndented = group.length > 1 && line.left > inner + line.size * 1.2
  const endsEarly = endsSentence.test(last.text) && last.right < edge - line.size * 3
  return (
    isIndented ||
    endsEarly ||
    (/^[^\p{Ll}\p{P}]/u.test(line.text) && !isLongChinese(last.text) && isShort(last, line, edge))
  )
}

/** Not every slide has its bullets in the text: a point is further in, or further down than a line that goes on. */
function standsApart(line: Line, last: Line): boolean {
  // Chinese ones are spaced so widely that a sentence would be torn.
  if (/^\p{Script=Han}/u.test(line.text)) return false
  const isCentred = Math.abs(line.left + line.right - last.left - last.right) < line.size
  const isFurtherIn = line.left > last.left + line.size * 1.2 && !beginsPoint(last.text)
  return (isFurtherIn && !isCentred) || line.base - last.base > line.size * widestStep
}
const widestStep = 1.9

/** The next word would have had room: whoever wrote it wanted a new line. */
function isShort(last: Line, line: Line, edge: number): boolean {
  const width = line.right - line.left
  // Beside a picture all lines are short.
  if (Math.abs(last.right - line.right) < line.size * 0.7 && width > line.size * 12) return false
  const [word = ''] = /^(?:\p{Script=Han}|[^\s\p{Script=Han}]+)/u.exec(line.text) ?? []
  return last.right + (columnsOf(word) / columnsOf(line.text)) * width + line.size * 1.5 < edge
}

/** A Chinese sign takes two. */
const columnsOf = (text: string) => text.length + (text.match(/[\u2e80-\uffef]/g)?.length ?? 0)
