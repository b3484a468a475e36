/** Some letters in a PDF, as the library finds them. */
export interface PrintedWord {
  readonly str: string
  readonly dir: string
  readonly width: number
  readonly height: number
  readonly transform: number[]
  readonly fontName: string
  readonly hasEOL: boolean
}

type Direction = 'ltr' | 'rtl'
type Line = readonly PrintedWord[]

/** Hebrew, Arabic and their relatives, with the marks that stand at their letters. */
export const fromRight = /[[\p{L}\p{Mn}]&&[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]]/v
const fromLeft = /[\p{L}--[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]]/v
const number = String.raw`[#%°\p{Sc}]{0,3}\p{Nd}+(?:[.,:\/+\-]\p{Nd}+)*[#%°\p{Sc}]{0,3}`
const wholeNumber = new RegExp(`^${number}$`, 'v')
const numberOrSign = new RegExp(`${number}|.`, 'gsv')
/** Joins a foreign word to what is read before it, and is drawn in one go with the word. */
const joining = /[\s\-–—("'“”„]/
const mirrored = new Map(
  ['()', '[]', '{}', '«»', '‹›'].flatMap(([open = '', close = '']) => [
    [open, close],
    [close, open],
  ]),
)
/** Parts of the size of the letters. */
const [leastBlank, widestBlank, sameEdge] = [0.12, 0.7, 0.5]
const linesAround = 3

/**
 * The library finds the words of a line as they stand on the paper, from the left. Lines with Hebrew or Arabic are put
 * into the order in which they are read; all others stay as they are.
 */
export function inReadingOrder(items: Line): Line {
  if (!items.some(({ str }) => fromRight.test(str))) return items
  const lines: PrintedWord[][] = [[]]
  for (const item of items) {
    lines.at(-1)?.push(item)
    if (item.hasEOL) lines.push([])
  }
  const edges = lines.map(edgesOf)
  return lines.flatMap((line, at) => {
    if (!line.some(({ str }) => fromRight.test(str))) return line
    const around = edges.slice(Math.max(at - linesAround, 0), at + linesAround + 1)
    const isAsRead = isDrawnAsRead(line)
    const read = asRead(asPrinted(line, isAsRead), directionOf(line, edges[at], around), !isAsRead)
    const end = line.at(-1)
    return end?.hasEOL ? [...read, { ...end, str: '', width: 0 }] : read
  })
}

/** Along the line, which may lie on its side. */
function startOf({ transform }: PrintedWord): number {
  const [a = 0, b = 0, , , left = 0, bottom = 0] = transform
  return (a * left + b * bottom) / Math.hypot(a, b)
}

function endOf(item: PrintedWord): number {
  return startOf(item) + item.width
}

function sizeOf({ transform }: PrintedWord): number {
  const [, , c = 0, d = 0] = transform
  return Math.hypot(c, d)
}

/** Some letters of a piece, which are taken for equally wide. */
function partOf(item: PrintedWord, from: number, to: number): PrintedWord {
  const letter = item.width / item.str.length
  return { ...movedBy(item, from * letter), str: item.str.slice(from, to), width: (to - from) * letter }
}

function movedBy(item: PrintedWord, distance: number): PrintedWord {
  const [a = 0, b = 0, c = 0, d = 0, left = 0, bottom = 0] = item.transform
  const step = distance / Math.hypot(a, b)
  return { ...item, transform: [a, b, c, d, left + a * step, bottom + b * step] }
}

/**
 * From the left, whatever was drawn first. Blanks are put where there is room: those that the library finds stand between
 * what was drawn one after the other.
 */
function asPrinted(line: Line, isDrawnAsRead: boolean): Line {
  const letters: PrintedWord[][] = []
  let marks: PrintedWord[] = []
  for (const printed of line) {
    const item = { ...printed, hasEOL: false }
    const { str } = item
    if (str.trim() === '') continue
    if (!fromRight.test(str) || /\p{L}/u.test(str)) {
      letters.push([...marks, item])
      marks = []
    } else if (isDrawnAsRead) letters.at(-1)?.unshift(item)
    else marks.push(item)
  }
  letters.push(marks)
  const placed = letters.flatMap((each) => {
    const letter = each.at(-1)
    return letter ? [{ each, start: startOf(letter), end: endOf(letter), size: sizeOf(letter) }] : []
  })
  placed.sort((one, other) => one.start - other.start)
  return placed.flatMap(({ each, start, size }, at) => {
    const before = placed[at - 1]
    const width = before ? start - before.end : 0
    if (!before || width <= leastBlank * size) return each
    const [last] = before.each.slice(-1) as [PrintedWord]
    return [{ ...movedBy(last, last.width), str: ' ', dir: 'ltr', width }, ...each]
  })
}

/** Some programs draw such words letter by letter from the right, and give brackets as they are read. */
function isDrawnAsRead(line: Line): boolean {
  const starts = line.filter(({ str }) => fromRight.test(str) && /^\p{L}\p{M}*$/u.test(str)).map(startOf)
  const back = starts.filter((start, at) => start < (starts[at - 1] ?? start)).length
  return back > starts.length / 2
}

interface Edges {
  readonly left: number
  readonly right: number
  readonly size: number
}

function edgesOf(line: Line): Edges | undefined {
  const words = line.filter(({ str }) => str.trim() !== '')
  const [first] = words
  if (!first) return undefined
  const left = words.reduce((least, word) => Math.min(least, startOf(word)), Number.POSITIVE_INFINITY)
  const right = words.reduce((most, word) => Math.max(most, endOf(word)), Number.NEGATIVE_INFINITY)
  return { left, right, size: sizeOf(first) }
}

/** Lines begin below each other. Where that doesn't tell, most letters do. */
function directionOf(line: Line, own: Edges | undefined, edges: readonly (Edges | undefined)[]): Direction {
  const text = line.map(({ str }) => str).join('')
  const sharing = (side: 'left' | 'right') =>
    edges.filter((each) => own && each && Math.abs(each[side] - own[side]) < sameEdge * own.size).length
  const letters = (which: RegExp) => text.match(new RegExp(which, 'gv'))?.length ?? 0
  const begins = sharing('right') - sharing('left')
  const more = Math.abs(begins) > 1 ? begins : letters(fromRight) - letters(fromLeft)
  return more >= 0 ? 'rtl' : 'ltr'
}

function asRead(printed: Line, direction: Direction, isMirrored: boolean): Line {
  const words = direction === 'rtl' ? printed.flatMap(apart).reduce(withSigns, []) : printed
  const runs: { readonly direction: Direction; readonly words: PrintedWord[] }[] = []
  const directions = directionsOf(words, direction)
  for (const [at, word] of words.entries()) {
    const own = directions[at] as Direction
    if (runs.at(-1)?.direction === own) runs.at(-1)?.words.push(word)
    else runs.push({ direction: own, words: [word] })
  }
  if (direction === 'rtl') runs.reverse()
  return runs.flatMap((run) =>
    run.direction === 'ltr' ? run.words : run.words.reverse().map((word) => turned(word, isMirrored)),
  )
}

/** With what stands beside its letters by itself: that is read from the right. */
function apart(item: PrintedWord): Line {
  const { str } = item
  if (fromRight.test(str) || !fromLeft.test(str) || (str.includes('(') && str.includes(')'))) return [item]
  const from = str.search(/[\p{L}\p{M}\p{Nd}\p{Sc}]/u)
  const to = str.split('').findLastIndex((sign) => !joining.test(sign)) + 1
  return [partOf(item, 0, from), partOf(item, from, to), partOf(item, to, str.length)].filter(
    (part) => part.str,
  )
}

/** A sign of money may come from another font than its number. */
function withSigns(words: PrintedWord[], word: PrintedWord): PrintedWord[] {
  const before = words.at(-1)
  if (before && wholeNumber.test(before.str + word.str))
    words[words.length - 1] = { ...before, str: before.str + word.str, width: before.width + word.width }
  else words.push(word)
  return words
}

/** A number belongs to the foreign word before it, and what has no direction to the words around it. */
function directionsOf(words: Line, direction: Direction): readonly Direction[] {
  const known: (Direction | undefined)[] = []
  let last: { readonly end: number; readonly direction: Direction } | undefined
  for (const [at, word] of words.entries()) {
    const { str, dir } = word
    const isFar = last && startOf(word) - last.end > widestBlank * sizeOf(word)
    // The number of an item in a list: its full stop stands on the left.
    const isItem = /^[.)]$/.test(words[at - 1]?.str ?? '')
    let own: Direction | undefined
    if (fromRight.test(str)) own = dir as Direction
    else if (fromLeft.test(str)) own = 'ltr'
    else if (direction === 'rtl' && /^[\p{Nd}\p{Sc}]/u.test(str))
      own = isFar || isItem ? 'rtl' : last?.direction
    known.push(own)
    if (own) last = { end: endOf(word), direction: own }
  }
  const nearest = (all: readonly (Direction | undefined)[]) => {
    let near = direction
    return all.map((own) => {
      near = own ?? near
      return near
    })
  }
  const after = nearest(known.toReversed()).reverse()
  return nearest(known).map((before, at) => (before === after[at] ? before : direction))
}

/** The library has turned words by themselves, but neither what stands between them nor brackets. */
function turned(word: PrintedWord, isMirrored: boolean): PrintedWord {
  const signs = word.str.match(numberOrSign)?.map((sign) => (isMirrored && mirrored.get(sign)) || sign) ?? []
  const str = (/\p{L}/u.test(word.str) ? signs : signs.reverse()).join('')
  return str === word.str ? word : { ...word, str, dir: 'rtl' }
}
