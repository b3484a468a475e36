import * as compoundFile from 'cfb'
import WordExtractor from 'word-extractor'
import { isChapterHeading } from './chapter_heading.ts'
import { withNumberedHeadings } from './numbered_headings.ts'
import { headingsInDoc, lettersOf } from './old_word_headings.ts'
import { type Block, FileProblemError, type ReadBlocks } from './read_material.ts'
import { withoutFooters } from './slide_footers.ts'
import { namesSlide, withDepthsByNumber } from './title_depths.ts'

const lockedFlag = 0x0100
const secondTableFlag = 0x0200

export async function readDoc(bytes: Buffer): Promise<ReadBlocks> {
  const [text, first, second] = streamsOf(bytes, 'WordDocument', '0Table', '1Table') as [
    Buffer,
    Buffer,
    Buffer,
  ]
  // The library would take what is sealed for text.
  if (text.readUInt16LE(10) & lockedFlag) throw new FileProblemError('lockedSourceFile')
  const document = await new WordExtractor().extract(bytes)
  // Cells end with a tab.
  const lines = document.getBody({ filterUnicode: false }).split(/[\n\r]+/)
  const headings = headingsOf(text, text.readUInt16LE(10) & secondTableFlag ? second : first)
  const blocks = lines.map((line): Block => {
    const level = headings.get(lettersOf(line)) ?? (isChapterHeading(line) ? 1 : undefined)
    return { text: line.trim().replace(/\t+/g, ' | '), level }
  })
  return {
    blocks: withNumberedHeadings(blocks),
    unitKind: 'documentBlocks',
    unitCount: blocks.filter(({ text }) => text.trim()).length,
  }
}

/** Without them it is still a text. */
function headingsOf(document: Buffer, tables: Buffer): ReadonlyMap<string, number> {
  try {
    return headingsInDoc(document, tables)
  } catch {
    return new Map()
  }
}

/** Kinds of records in a presentation. */
const kinds = {
  slideList: 0x0ff0,
  slidePlace: 0x03f3,
  textKind: 0x0f9f,
  wideText: 0x0fa0,
  narrowText: 0x0fa8,
  place: 0xf010,
}
/** Kinds of texts that name their slide. */
const titles = [0, 6]
const lockedMark = 0xf3d1c4df

/** Each slide has its outline in the document's list, and its other texts in a record of its own. */
export function readPpt(bytes: Buffer): ReadBlocks {
  const { stream, editAt } = presentationIn(bytes)
  const places = placesOfRecords(stream, editAt)
  const blocks: Block[] = []
  /** How far from the top their boxes stand. */
  const tops = new Map<Block, number>()
  let slides = 0
  let isTitle = false
  let top: number | undefined
  const take = ({ kind, start, end }: PptRecord) => {
    if (kind === kinds.place) top = end - start < 16 ? stream.readInt16LE(start) : stream.readInt32LE(start)
    if (kind === kinds.textKind) isTitle = titles.includes(stream.readUInt32LE(start))
    if (kind !== kinds.wideText && kind !== kinds.narrowText) return
    const text = stream.toString(kind === kinds.wideText ? 'utf16le' : 'latin1', start, end)
    if (text.trim() === '') return
    const isNamed = isTitle && namesSlide(text)
    const lines = isNamed ? [text.replace(/[\r\v]/g, ' ')] : text.replaceAll('\v', '\n').split('\r')
    for (const line of lines) {
      const block = { text: line, page: slides, ...(isNamed && { level: 1 }) }
      blocks.push(block)
      if (top !== undefined) tops.set(block, top)
    }
  }
  const readOwnTexts = (place: number | undefined) => {
    isTitle = false
    top = undefined
    if (place !== undefined) for (const record of recordsIn(stream, place, endOf(stream, place))) take(record)
  }
  const document = places.get(stream.readUInt32LE(editAt + 24)) ?? 0
  let own: number | undefined
  for (const record of recordsIn(stream, document, endOf(stream, document))) {
    // The other lists are of masters and notes.
    if (record.list !== 0) continue
    if (record.kind === kinds.slidePlace) {
      readOwnTexts(own)
      own = places.get(stream.readUInt32LE(record.start))
      slides++
    } else take(record)
  }
  readOwnTexts(own)
  const named = [...Map.groupBy(blocks, ({ page }) => page).values()].flatMap((slide) =>
    withTitle(slide, tops),
  )
  return { blocks: withDepthsByNumber(withoutFooters(named)), unitKind: 'pages', unitCount: slides }
}

/** In the units of the format: the upper fifth of a slide. */
const lowestTitle = 900

/** Some write it into a box like any other. Without one, a slide goes on with the last. */
function withTitle(slide: readonly Block[], tops: ReadonlyMap<Block, number>): readonly Block[] {
  if (slide.some(({ level }) => level !== undefined)) return slide
  const topOf = (block: Block) => tops.get(block) ?? Number.MAX_VALUE
  const [title] = slide
    .filter((block) => topOf(block) < lowestTitle && /\p{L}{2}/u.test(block.text) && namesSlide(block.text))
    .toSorted((one, other) => topOf(one) - topOf(other))
  return title ? [{ ...title, level: 1 }, ...slide.filter((block) => block !== title)] : slide
}

interface PptRecord {
  readonly kind: number
  readonly start: number
  readonly end: number
  /** The number of the list of slides that it stands in. */
  readonly list: number | undefined
}

function* recordsIn(stream: Buffer, from: number, to: number, list?: number): Generator<PptRecord> {
  for (let at = from; at + 8 <= to; ) {
    const [head, kind] = [stream.readUInt16LE(at), stream.readUInt16LE(at + 2)]
    const [start, end] = [at + 8, endOf(stream, at)]
    const isContainer = (head & 0xf) === 0xf
    if (isContainer) yield* recordsIn(stream, start, end, kind === kinds.slideList ? head >> 4 : list)
    else yield { kind, start, end, list }
    at = end
  }
}

function endOf(stream: Buffer, at: number): number {
  return Math.min(at + 8 + stream.readUInt32LE(at + 4), stream.length)
}

/** Every save adds to the file; what it has left as it was stands where an earlier one has put it. */
function placesOfRecords(stream: Buffer, latestEdit: number): ReadonlyMap<number, number> {
  const places = new Map<number, number>()
  for (let edit = latestEdit, left = stream.length; edit > 0 && left > 0; left -= 8) {
    const directory = stream.readUInt32LE(edit + 20)
    for (let at = directory + 8; at < endOf(stream, directory); ) {
      const head = stream.readUInt32LE(at)
      const [first, count] = [head & 0xfffff, head >>> 20]
      for (let index = 0; index < count; index++) {
        const place = stream.readUInt32LE(at + 4 + index * 4)
        if (!places.has(first + index)) places.set(first + index, place)
      }
      at += 4 + count * 4
    }
    edit = stream.readUInt32LE(edit + 16)
  }
  return places
}

function presentationIn(bytes: Buffer): { readonly stream: Buffer; readonly editAt: number } {
  const [stream, user] = streamsOf(bytes, 'PowerPoint Document', 'Current User') as [Buffer, Buffer]
  if (user.readUInt32LE(12) === lockedMark) throw new FileProblemError('lockedSourceFile')
  return { stream, editAt: user.readUInt32LE(16) }
}

/** What is not there is empty, and reading it fails. */
function streamsOf(bytes: Buffer, ...names: readonly string[]): Buffer[] {
  const file = compoundFile.read(bytes, { type: 'buffer' })
  return names.map((name) => Buffer.from(compoundFile.find(file, name)?.content ?? []))
}
