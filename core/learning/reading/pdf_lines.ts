import type { PassageArea } from '../../../protocol/learning/materials.ts'
import { plainSigns, typedArabic } from '../../../protocol/plain_signs.ts'
import { withLateFormulas } from './late_formulas.ts'

/** As the library has it. */
export interface PdfText {
  readonly str: string
  readonly width: number
  readonly height: number
  readonly transform: readonly number[]
  readonly fontName?: string
}

interface PageShape {
  readonly width: number
  readonly height: number
  readonly transform: readonly number[]
  /** Its lines are read from the right, and it was turned round for that. */
  readonly isMirrored?: boolean
}

/** Measured from the top left corner of the page as it is seen. */
export interface Line {
  readonly text: string
  readonly left: number
  readonly right: number
  /** Where the line's letters stand: the base line. */
  readonly base: number
  /** The size of its letters. */
  readonly size: number
  /** The fonts of its words. */
  readonly fonts: readonly string[]
  /** Its parts stand apart, as in a table. */
  readonly isRow: boolean
  /** These parts, also where there are only two. */
  readonly cells?: readonly string[]
  /** Two words stand apart in it: the head of a small table is no title. */
  readonly isSpread?: boolean
}

const cellEnd = '\u0000'
/** Behind a number or "第一章" there is room, too. */
const endsWithWord = /\p{L}{2}[)）?]?(?<!第.{1,4}[章节節篇回讲講课課])$/u
/** In letters. Whatever has read a scanned page leaves much room between some of its words. */
const widestSpace = 3

export interface LinesOfPage {
  readonly lines: readonly Line[]
  readonly hasColumns: boolean
  readonly hasTable: boolean
  readonly width: number
  readonly height: number
  readonly isMirrored?: boolean | undefined
}

/** Between Chinese signs stands no space. */
const isWide = (sign: string | undefined) =>
  sign !== undefined && /[\u2e80-\u9fff\uac00-\ud7af\uf900-\ufaff\uff00-\uffef]/.test(sign)

export function joined(one: string, other: string): string {
  if (one === '' || other === '' || /\s$/.test(one) || /^\s/.test(other)) return one + other
  return isWide(one.at(-1)) || isWide(other[0]) ? one + other : `${one} ${other}`
}

/** In the order in which the file writes them: that is how they are read, nearly always. */
export function linesOfPage(texts: readonly PdfText[], page: PageShape): LinesOfPage {
  const lines: Line[] = []
  let rowsOfTable = 0
  let gaps = 0
  let hasSpace = false
  let last: Line | undefined
  const written = new Map<number, string>()
  const endLine = () => {
    if (last && last.text.trim() !== '') {
      const isRow = gaps >= 2
      const text = withLigatures(withAccents(plainSigns(typedArabic(last.text))))
        .replaceAll(cellEnd, isRow ? ' | ' : ' ')
        .replace(/\s+/g, ' ')
      const cells = plainSigns(typedArabic(last.text)).split(cellEnd)
      lines.push({
        ...last,
        text: withoutGaps(text.trim()),
        isRow,
        cells,
        size: sizeOf(written) ?? last.size,
      })
      if (isRow) rowsOfTable++
    }
    last = undefined
    gaps = 0
    hasSpace = false
    written.clear()
  }
  for (const { str, width, transform, fontName = '' } of withLateFormulas(
    withBullets(withoutCopies(withoutShadows(texts.filter(isUpright))))
      .map(withoutSpreading)
      .map(withNamelessLigature),
  )) {
    if (str === '') continue
    const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = transform
    const [left, base] = placeOnPage(e, f, page.transform)
    const size = Math.hypot(c, d) || Math.hypot(a, b)
    const isSameLine =
      last && Math.abs(base - last.base) < 0.5 * Math.max(size, last.size) && left > last.left - size * 0.5
    if (!last || !isSameLine) endLine()
    written.set(size, (written.get(size) ?? '') + str.replace(/\P{L}/gu, ''))
    if (!last) {
      if (str.trim() !== '')
        last = { text: str, left, right: left + width, base, size, fonts: [fontName], isRow: false }
      continue
    }
    if (str.trim() === '') {
      hasSpace = true
      continue
    }
    const gap = left - last.right
    if (isCellEnd(gap, size)) gaps++
    const isSpread = last.isSpread || (gap > widestSpace * size && endsWithWord.test(last.text))
    last = {
      text:
        gap < -size / 2
          ? last.text + newBehind(last.text, str)
          : last.text + spaceBetween(last.text, str, { gap, size, hasSpace }) + str,
      left: last.left,
      right: Math.max(last.right, left + width),
      base: last.base,
      size: Math.max(size, last.size),
      fonts: last.fonts.includes(fontName) ? last.fonts : [...last.fonts, fontName],
      isRow: false,
      isSpread,
    }
    hasSpace = false
  }
  endLine()
  const hasTable = rowsOfTable >= 3
  const { width, height, isMirrored } = page
  return {
    lines: withInitials(
      lines.map((line, at) => (lines[at - 1]?.isRow || lines[at + 1]?.isRow ? line : withoutCells(line))),
    ),
    width,
    height,
    isMirrored,
    hasTable,
    hasColumns: standInColumns(lines),
  }
}

/** Signs of a formula may be much larger than the text around them. Capitals are, by a little, before small ones. */
function sizeOf(written: ReadonlyMap<number, string>): number | undefined {
  const [[usual, letters] = [0, '']] = [...written].sort(([, one], [, other]) => other.length - one.length)
  const isCapital = ([size, own]: readonly [number, string]) => size < usual * 1.5 && /\p{Lu}/u.test(own)
  return letters ? Math.max(usual, ...[...written].filter(isCapital).map(([size]) => size)) : undefined
}

/** A text may open with one large letter, which the first lines go around. */
function withInitials(lines: readonly Line[]): readonly Line[] {
  const isInitial = (line: Line, next: Line | undefined) =>
    next !== undefined &&
    /^\p{Lu}$/u.test(line.text) &&
    /^(?:\p{Lu}|\p{Ll})/u.test(next.text) &&
    line.size > next.size * 1.4 &&
    Math.abs(next.left - line.right) < next.size &&
    Math.abs(next.base - line.base) < line.size * 1.5
  return lines.flatMap((line, at) => {
    const last = lines[at - 1]
    if (isInitial(line, lines[at + 1])) return []
    return last && isInitial(last, line)
      ? [{ ...line, text: last.text + line.text, left: last.left }]
      : [line]
  })
}

/** A single line with gaps is no table: something was drawn between its words. */
const withoutCells = (line: Line): Line =>
  line.isRow ? { ...line, text: line.text.replaceAll(' | ', ' '), isRow: false } : line

/** Slides made with TeX have triangles before their points, from a font that calls them "I". */
function withBullets(texts: readonly PdfText[]): readonly PdfText[] {
  const written = Map.groupBy(texts, ({ fontName }) => fontName)
  const isBullet = ({ str, fontName }: PdfText) =>
    str === 'I' && fontName !== undefined && written.get(fontName)?.every((text) => /^I?\s*$/.test(text.str))
  // Else it is a number: "I."
  const stands = (at: number) =>
    !/^[.,:)]/.test(texts.slice(at + 1, at + 4).find(({ str }) => str.trim())?.str ?? '')
  return texts.map((text, at) => (isBullet(text) && stands(at) ? { ...text, str: '•' } : text))
}

/** Titles of old journals are spread out. Once the words stand in one line, nobody can tell them apart. */
const spreadText =
  /^(?:\p{Script=Latin} ){3,}\p{Script=Latin}[.,:]?$|^(?:o f|i n|o n|t o|t h e|a n d|f o r)$/u
const withoutSpreading = (text: PdfText): PdfText =>
  spreadText.test(text.str) && /[aeiouy]/i.test(text.str) ? { ...text, str: lettersTogether(text.str) } : text

/** A new word begins with a capital, or can't be told. */
const lettersTogether = (text: string) => text.replaceAll(' ', '').replace(/(?<=\p{Ll})(?=\p{Lu})/gu, ' ')

const accents: Readonly<Record<string, string>> = {
  '`': '\u0300',
  '¨': '\u0308',
  '´': '\u0301',
  ˆ: '\u0302',
  '˜': '\u0303',
  ˇ: '\u030c',
  '˚': '\u030a',
}
/** Others stand for themselves, in code and before footnotes. */
const accented =
  /(?<=\p{L}{2})`[aeiou](?=\p{L})|¨[aeiouyıAOU]|´[aeiouycnszıAEIOU]|(?<=\p{Script=Latin})ˆ[aeiouı]|(?<=\p{Script=Latin})˜[aon]|ˇ[cszrenCSZR]|˚[auAU]/gu

/** TeX draws them first, and the letter below: "G¨odel". */
const withAccents = (text: string) =>
  text.replace(accented, ([accent = '', letter]) =>
    `${letter === 'ı' ? 'i' : letter}${accents[accent]}`.normalize('NFC'),
  )

/** Fonts have names for "fi" and its like, and often none for "ft". */
const withNamelessLigature = (text: PdfText): PdfText =>
  text.str.includes('\u0000')
    ? // biome-ignore lint/suspicious/noControlCharactersInRegex: this one stands in its place
      { ...text, str: text.str.replace(/(?<=\p{L})\u0000(?!\u0000|\p{Lu})/gu, 'ft') }
    : text

const ligatures: Readonly<Record<string, string>> = {
  '\u000b': 'ff',
  '\u000d': 'fl',
  '\u000e': 'ffi',
  '\u000f': 'ffl',
  '\u001b': 'ff',
  '\u001d': 'fl',
  '\u001e': 'ffi',
  '\u001f': 'ffl',
}

/** Some fonts have no letter for what they draw as one: "de#nition". Nearly always it is "fi". */
const withLigatures = (text: string) =>
  text.replace(
    // biome-ignore lint/suspicious/noControlCharactersInRegex: these stand in their place
    /(?<=\p{Ll})#(?=\p{Ll}{2})|(?<=\p{L}|^|\s)[\u0001-\u0008\u000b-\u001f](?=\p{Ll}{2})/gu,
    (sign) => ligatures[sign] ?? 'fi',
  )

/** What crosses the page is a watermark. Whoever scans a page lays it down a little askew, and tables may lie on their side. */
function isUpright({ transform: [a = 1, b = 0] }: PdfText): boolean {
  const [flat, steep] = [Math.abs(a), Math.abs(b)].toSorted((one, other) => other - one) as [number, number]
  return steep < flat / 4
}

/** Slides write a title twice, once for its shadow. */
function withoutShadows(texts: readonly PdfText[]): readonly PdfText[] {
  const places = new Map<string, (readonly [x: number, y: number])[]>()
  return texts.filter(({ str, transform }) => {
    if (str.trim() === '') return true
    const [, , c = 0, d = 1, x = 0, y = 0] = transform
    const near = Math.hypot(c, d) * 0.2
    const known = places.get(str) ?? []
    if (known.some(([left, base]) => Math.hypot(x - left, y - base) < near)) return false
    known.push([x, y])
    places.set(str, known)
    return true
  })
}

interface Placed {
  readonly text: PdfText
  readonly signs: string
  readonly start: number
  readonly end: number
  readonly base: number
  readonly size: number
}

/** Others write a whole line twice, in other pieces and once without some signs: "3 2 Stacks" and "3.2 Stacks". */
function withoutCopies(texts: readonly PdfText[]): readonly PdfText[] {
  const placed = texts.filter(({ str }) => str.trim() !== '').map(placeAlongLine)
  const lines = Map.groupBy(placed, ({ base }) => Math.round(base / 10))
  const copies = new Set<PdfText>()
  for (const whole of placed.filter(({ signs }) => signs.length > 1)) {
    const line = Math.round(whole.base / 10)
    const parts = [line - 1, line, line + 1]
      .flatMap((near) => lines.get(near)?.filter((part) => standsIn(whole, part)) ?? [])
      .filter(({ text }) => !copies.has(text))
      .toSorted((one, other) => one.start - other.start)
    if (parts.length === 0 || copies.has(whole.text)) continue
    const signs = parts.map((part) => part.signs).join('')
    if (hasAllOf(signs, whole.signs)) copies.add(whole.text)
    else if (hasAllOf(whole.signs, signs)) for (const { text } of parts) copies.add(text)
  }
  return copies.size === 0 ? texts : texts.filter((text) => !copies.has(text))
}

function placeAlongLine(text: PdfText): Placed {
  const [a = 1, b = 0, c = 0, d = 1, x = 0, y = 0] = text.transform
  const length = Math.hypot(a, b) || 1
  const start = (x * a + y * b) / length
  const size = Math.hypot(c, d) || length
  const signs = text.str.replace(/\s/g, '')
  return { text, signs, start, end: start + text.width, base: (y * a - x * b) / length, size }
}

function standsIn(whole: Placed, part: Placed): boolean {
  const slack = part.size * 0.2
  return (
    whole !== part &&
    Math.abs(whole.base - part.base) < slack &&
    whole.start < part.start + slack &&
    whole.end > part.end - slack
  )
}

/** In the same order, with others between them. */
function hasAllOf(signs: string, some: string): boolean {
  let found = 0
  for (const sign of signs) if (sign === some[found]) found++
  return found === some.length
}

/** Some programs write them piece by piece, each over the end of the last. */
function newBehind(text: string, written: string): string {
  for (let length = Math.min(text.length, written.length); length > 0; length--)
    if (text.endsWith(written.slice(0, length))) return written.slice(length)
  return written
}

/** Behind "第一章" there is one. */
export const gapInWord =
  /(?<=[\p{Script=Han}，。、；：！？])(?<!^第.{1,4}[章节節篇条款回讲講课課]) (?=[\p{Script=Han}，。、；：！？])/gu

const spreadWord = /(?<!\S)(?:\p{Script=Latin} ){6,}\p{Script=Latin}(?!\S)/gu
/** Else they are letters one after the other. */
const hasSyllables = /[aeiou].*[aeiou]/i

/** Whatever has read a scanned page puts a space between all Chinese signs, and titles are spread out. */
function withoutGaps(text: string): string {
  const signs = text.match(/\p{Script=Han}/gu)?.length ?? 0
  const whole = (text.match(gapInWord)?.length ?? 0) > signs / 4 ? text.replace(gapInWord, '') : text
  return whole.replace(spreadWord, (word) => (hasSyllables.test(word) ? lettersTogether(word) : word))
}

const isCellEnd = (gap: number, size: number) => gap > 1.5 * size

/** Whatever has read a scanned page leaves little room between them. */
const areWords = (one: string, other: string) =>
  /\p{Script=Latin}{2}$/u.test(one) && /^\p{Script=Latin}{3}/u.test(other)

/** Alone at the beginning of its line. */
const isClauseNumber = /^(?:第[\d一二三四五六七八九十百零〇]+[条款]|\d+(?:\.\d+)+)$/

function spaceBetween(
  one: string,
  other: string,
  { gap, size, hasSpace }: { readonly gap: number; readonly size: number; readonly hasSpace: boolean },
): string {
  if (isCellEnd(gap, size)) return cellEnd
  if (
    hasSpace &&
    (gap > 0.4 * size || (gap > 0.05 * size && (areWords(one, other) || isClauseNumber.test(one))))
  )
    return ' '
  return gap > 0.15 * size && joined(one, other) !== one + other ? ' ' : ''
}

function placeOnPage(x: number, y: number, [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0]: readonly number[]) {
  return [a * x + c * y + e, b * x + d * y + f] as const
}

const fewestLines = 5
/** Parts of the text's width. Most pieces of a formula, and cells of a table, are narrower. */
const [leastWidth, slackAtEdge] = [0.2, 0.01]
/** Most formulas have none. */
export const hasWord = /\p{L}{4}|\p{Script=Han}{2}/u
/** No formula has them. */
export const hasWords = /\p{L}{3} \p{L}{4}|\p{L}{4} \p{L}{3}|\p{Script=Han}{2}/u

/** Lines of text begin one below the other beside others, and few run across. */
function standInColumns(all: readonly Line[]): boolean {
  const from = Math.min(...all.map(({ left }) => left))
  const width = Math.max(...all.map(({ right }) => right)) - from
  const lines = all.filter(
    ({ left, right, text, isRow }) => !isRow && right - left > width * leastWidth && hasWord.test(text),
  )
  return lines.some(({ left: edge }) => {
    const slack = width * slackAtEdge
    const isBefore = ({ right }: Line) => right < edge + slack
    const before = lines.filter(isBefore)
    const behind = lines.filter(({ left }) => left > edge - slack)
    const begin = behind.filter(({ left }) => left < edge + slack)
    if (Math.min(before.length, begin.length) < fewestLines) return false
    if (before.length + behind.length < lines.length * 0.7) return false
    // Cells of a table and notes in the margin are written beside each other, and not one column after the other.
    const changes = lines.filter((line, at) => at > 0 && isBefore(line) !== isBefore(lines[at - 1] as Line))
    if (changes.length > Math.min(before.length, behind.length) / 4) return false
    const [one, other] = [spanOf(before), spanOf(behind)]
    const shared = Math.min(one.to, other.to) - Math.max(one.from, other.from)
    return shared > 0.5 * Math.min(one.to - one.from, other.to - other.from)
  })
}

function spanOf(lines: readonly Line[]): { readonly from: number; readonly to: number } {
  const bases = lines.map(({ base }) => base)
  return { from: Math.min(...bases), to: Math.max(...bases) }
}

export function areaOf(lines: readonly Line[], { width, height, isMirrored }: LinesOfPage): PassageArea {
  const part = (length: number, whole: number) => Math.min(1, Math.max(0, length / whole))
  const left = part(Math.min(...lines.map((line) => line.left)), width)
  const right = part(Math.max(...lines.map((line) => line.right)), width)
  return {
    left: isMirrored ? 1 - right : left,
    top: part(Math.min(...lines.map(({ base, size }) => base - size)), height),
    right: isMirrored ? 1 - left : right,
    bottom: part(Math.max(...lines.map(({ base, size }) => base + size * 0.3)), height),
  }
}

/** From one line to the next. */
export function usualStepOf(lines: readonly Line[]): number {
  return middle(
    lines.slice(1).flatMap((line, at) => {
      const step = line.base - (lines[at] as Line).base
      return step > 0 && step < line.size * 3 ? [step] : []
    }),
  )
}

export function middle(values: readonly number[]): number {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)] ?? 0
}
