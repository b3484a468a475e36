import type {
  LearningMaterialFormat,
  LearningMaterialPreview,
  PassageArea,
} from '../../../protocol/learning/materials.ts'
import { withNamedChapters } from './chapter_heading.ts'
import { isDate } from './dates.ts'
import { withLinesKept } from './kept_lines.ts'
import { isText } from './written_as_heading.ts'

/** A paragraph, a heading or a table, as a reader finds it. */
export interface Block {
  readonly text: string
  /** Of a heading, from 1. An empty one ends those of its level. */
  readonly level?: number | undefined
  /** Page or slide, from 1. */
  readonly page?: number | undefined
  readonly area?: PassageArea | undefined
  /** Of a point: in how many others it stands. */
  readonly depth?: number | undefined
}

export interface ReadBlocks {
  readonly blocks: readonly Block[]
  readonly unitKind: LearningMaterialPreview['unitKind']
  readonly unitCount: number
  readonly imageOnlyPages?: readonly number[]
  readonly multiColumnPages?: readonly number[]
  readonly tablePages?: readonly number[]
}

interface ReadPassage {
  readonly headings: readonly string[]
  readonly page?: number | undefined
  readonly area?: PassageArea | undefined
  readonly text: string
}

/** What is known of a material, however it came in. */
export interface ReadMaterial
  extends Omit<LearningMaterialPreview, 'name' | 'format' | 'extractedText' | 'truncated'> {
  readonly format: LearningMaterialFormat
  readonly passages: readonly ReadPassage[]
}

/** Why nothing can be learned from a file. */
export type FileProblem =
  | 'unsupportedSourceFile'
  | 'unreadableSourceFile'
  | 'lockedSourceFile'
  | 'oversizedSourceFile'
  | 'emptySourceText'
  | 'scannedPdf'

export class FileProblemError extends Error {
  readonly problem: FileProblem

  constructor(problem: FileProblem) {
    super(problem)
    this.problem = problem
  }
}

/** In characters. A level without a model is about as long. */
export const longestPassage = 1200

/** With `keepsBlocks`, each block is a passage of its own, however short. */
export function materialFrom(
  format: LearningMaterialFormat,
  read: ReadBlocks,
  { keepsBlocks = false } = {},
): ReadMaterial {
  const { blocks, unitKind, unitCount } = read
  const { imageOnlyPages = [], multiColumnPages = [], tablePages = [] } = read
  const passages = passagesOf(blocks, keepsBlocks)
  if (passages.length === 0)
    throw new FileProblemError(imageOnlyPages.length > 0 ? 'scannedPdf' : 'emptySourceText')
  const texts = blocks.map(({ text }) => text.trim())
  return {
    format,
    passages,
    qualityNotices: [],
    imageOnlyPages,
    multiColumnPages,
    tablePages,
    unitKind,
    unitCount,
    characterCount: texts.reduce((sum, text) => sum + text.length, 0),
    sectionCount: new Set(passages.map(({ headings }) => JSON.stringify(headings))).size,
  }
}

/** Whole paragraphs below the same headings and on the same page belong together, up to a length. */
function passagesOf(blocks: readonly Block[], keepsBlocks: boolean): ReadPassage[] {
  const passages: ReadPassage[] = []
  const add = (passage: ReadPassage) => {
    const last = passages.at(-1)
    const fits =
      !keepsBlocks &&
      last?.page === passage.page &&
      last?.headings.join('\n') === passage.headings.join('\n') &&
      last.text.length + passage.text.length + 2 <= longestPassage
    if (fits)
      passages[passages.length - 1] = {
        ...last,
        text: `${last.text}\n\n${passage.text}`,
        area: around(last.area, passage.area),
      }
    else passages.push(passage)
  }
  let open: readonly { readonly level: number; readonly title: string }[] = []
  let headings: readonly string[] = []
  const stand = (below: typeof open) => {
    open = below
    headings = open.map(({ title }) => title)
  }
  /** A heading that nothing stands below is a text like any other. */
  let isHeadingAlone = false
  const named = withNamedChapters(blocks)
  // Elsewhere a date says when all of it was written.
  const isDiary =
    blocks.filter(({ level, text }) => level !== undefined && isDate.test(text.trim())).length >=
    fewestEntries
  for (const [at, { text: raw, level, page, area }] of named.entries()) {
    const text = readable(raw)
    const above = open.filter((other) => other.level < (level ?? Number.POSITIVE_INFINITY))
    if (text === '') {
      if (level === undefined) continue
      if (isHeadingAlone && above.length < open.length) {
        add(headingAlone(headings, page))
        isHeadingAlone = false
      }
      stand(above)
      continue
    }
    if (level !== undefined) {
      const isOnPage = page !== undefined
      const title = titleIn(text, isOnPage)
      const last = open.at(-1)
      if (last && (continued.test(title) || (isOnPage && isAlike(title, last.title)))) continue
      const belongsToLast = last && (label.test(title) || (isOnPage && isExample(title, last)))
      const isNoTitle = isText(title) || (isDate.test(title) && !isDiary) || isOpen(title, named[at + 1])
      if (!belongsToLast && !isNoTitle) {
        if (isHeadingAlone && above.length < open.length) add(headingAlone(headings, page))
        // A slide may show the name of its part again.
        const known = above.findIndex((other) => other.title.toLowerCase() === title.toLowerCase())
        stand([
          ...(known < 0 ? above : above.slice(0, known)),
          { level, title: title.slice(0, longestHeading) },
        ])
        isHeadingAlone = true
        continue
      }
    }
    isHeadingAlone = false
    for (const piece of piecesOf(withLinesKept(text))) add({ headings, page, area, text: piece })
  }
  if (isHeadingAlone) add(headingAlone(headings, blocks.at(-1)?.page))
  return passages
}

/** Without what only stands around its words. */
function titleIn(text: string, isOnPage: boolean): string {
  return text
    .replace(/\s+/g, ' ')
    .replace(/^\d{1,2}(?: ?\. ?\d{1,2})+/, (number) => number.replaceAll(' ', ''))
    .replace(aroundTitle, '')
    .replace(/^([^“]*)”|“([^”]*)$/, '$1$2')
    .replace(/^(\p{Script=Han}) +(\p{Script=Han})$/u, '$1$2')
    .replace(numberOfFigure, '')
    .replace(isOnPage ? partOfSlides : partOfParts, '')
    .trim()
}

const longestHeading = 200
const fewestEntries = 3
/** It belongs to what stands above it, and says nothing of it. */
const label =
  /^(?:(?:an? )?examples?|output|input|sample (?:in|out)put|notes?|(?:final )?(?:solutions?|answers?)|final result|syntax|code|hints?|示例|例子|举例|例|输出|输入|运行结果|注意|说明|解|解析|答案|代码|语法|(?:any )?questions ?\?+|thank you.{0,20}|slide number)(?: ?[(（]?\d[\d.-]{0,7}[)）]?)?$/i
/** On slides and in scripts it stands below what it shows, unless it is one of many. */
const example =
  /^[(（]?(?:(?:an)?other|one more|more|extra|further|additional|modified|worked)?[)）]? ?(?:examples?|exercises?|class ?work|home ?work)(?: ?\d[\d.]*)?(?: ?[(（][^)）]{0,12}[)）])?$/i
const isExample = (title: string, above: { readonly title: string }) =>
  example.test(title) && !/example|exercise/i.test(above.title)
/** A slide may be called after its picture. */
const numberOfFigure = /^(?:figure|fig\.|图) ?\d[\d.-]*\s?[:：]\s*(?=\S{2})/i
/** A long topic has several slides, with the same title and a number. */
const partOfParts =
  /(?<=\S) ?[(（](?:(?:part )?\d{1,2} ?(?:of|\/) ?\d{1,2}|cont(?:inued|['’]?d)?\.?|续)[)）]$|(?<=\S)[ —–-]+续$/i
const partOfSlides = new RegExp(
  `${partOfParts.source}|(?<=\\p{L}{2} |\\p{Script=Han}{2} ?)[(（]\\d{1,2}[)）]$`,
  'iu',
)
/** With what the slide before is about. */
const continued = /^[(（]?(?:cont(?:inued|['’]d)\.?|续|接上页)[)）]?$/i
/** "Error" and "Errors" on the next slide. */
const isAlike = (title: string, last: string) => title === `${last}s` || last === `${title}s`
/** The first line of a sentence may stand there in large letters. */
const isOpen = (title: string, next: Block | undefined) =>
  next?.level === undefined &&
  /^(?:\S+ ){6}/.test(title) &&
  /^(?!(?:and|or|with|by|for|in) )\p{Ll}{2,} \p{Ll}/u.test(next?.text ?? '')

/** The mark of a point on a slide, a picture by its name, a colon or a dash, and what pages have there to press. */
const aroundTitle =
  /^(?:[-•] |·\s*)|:[a-z][a-z_]{2,30}:\s*|(?<=\S) ?(?:[:：¶]| [-–—|]+|\[ ?(?:edit|编辑|編輯)[^\]]{0,30}\])$/g

function headingAlone(headings: readonly string[], page: number | undefined): ReadPassage {
  return { headings: headings.slice(0, -1), page, text: headings.at(-1) as string }
}

/** What Word prints where something was that is gone, and journals where a text goes on. */
const lostReference =
  /错误[！!] ?未找到引用源。|Error! Reference source not found\.|[（(](?:转下页|接上页|下转[^）)]{1,8}|上接[^）)]{1,8})[）)]/g

/** Signs that only machines understand would go to the model, and into the database. */
function readable(text: string): string {
  return (
    text
      .toWellFormed()
      // biome-ignore lint/suspicious/noControlCharactersInRegex: these are the ones to remove
      .replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f\u007f\ufeff]/g, '')
      .replace(/\r\n?/g, '\n')
      .replace(lostReference, '')
      .trim()
  )
}

export function around(
  one: PassageArea | undefined,
  other: PassageArea | undefined,
): PassageArea | undefined {
  if (!one || !other) return one ?? other
  return {
    left: Math.min(one.left, other.left),
    top: Math.min(one.top, other.top),
    right: Math.max(one.right, other.right),
    bottom: Math.max(one.bottom, other.bottom),
  }
}

/** Whole lines or sentences as long as they are short enough. */
export function piecesOf(text: string): string[] {
  if (text.length <= longestPassage) return [text]
  const frame = frameOf(text)
  if (frame) return piecesInFrame(text, frame)
  const pieces: string[] = []
  let left = text
  while (left.length > longestPassage) {
    const reach = left.slice(0, longestPassage)
    const end = Math.max(reach.lastIndexOf('\n'), lastSentenceEnd(reach))
    // Speech has no signs, but its words end somewhere.
    const place =
      end > longestPassage / 3 ? end : Math.max(reach.lastIndexOf(' '), lastOf(reach, /[，、；]/g))
    const cut = place > longestPassage / 3 ? place + 1 : longestPassage
    pieces.push(left.slice(0, cut).trim())
    left = left.slice(cut).trim()
  }
  return left === '' ? pieces : [...pieces, left]
}

interface Frame {
  readonly head: string
  readonly foot: string
}

/** Without the marks around a listing, or the head of a table, the rest of it would read as text. */
function frameOf(text: string): Frame | undefined {
  const [first = '', second = ''] = text.split('\n', 2)
  const [, mark] = /^ {0,3}(`{3,}|~{3,})/.exec(first) ?? []
  const isTable = first.includes('|') && /^[ \t:|-]+$/.test(second) && second.includes('-')
  const frame = isTable
    ? { head: `${first}\n${second}\n`, foot: '' }
    : { head: `${first}\n`, foot: `\n${mark}` }
  const isWhole = isTable || (mark !== undefined && text.endsWith(frame.foot))
  return isWhole && frame.head.length < longestPassage / 3 ? frame : undefined
}

function piecesInFrame(text: string, { head, foot }: Frame): string[] {
  const room = longestPassage - head.length - foot.length
  const lines = text.slice(head.length, text.length - foot.length).split('\n')
  const pieces: string[] = []
  // A line may be longer than a passage.
  for (const line of lines.flatMap((each) => each.match(/.{1,600}/gu) ?? [''])) {
    const last = pieces.at(-1)
    if (last !== undefined && last.length + line.length < room) pieces[pieces.length - 1] = `${last}\n${line}`
    else pieces.push(line)
  }
  return pieces.map((piece) => head + piece + foot)
}

const lastSentenceEnd = (text: string) => lastOf(text, /[。！？；]|[.!?;](?=\s)/g)

function lastOf(text: string, sign: RegExp): number {
  return [...text.matchAll(sign)].at(-1)?.index ?? -1
}
