import type { PDFDocumentProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { isChapterHeading } from './chapter_heading.ts'
import { joined } from './pdf_lines.ts'
import { peopleIn } from './people_below_title.ts'
import type { Block } from './read_material.ts'

/** A title that the file itself lists. */
interface OutlineEntry {
  readonly title: string
  /** From 1. */
  readonly level: number
  readonly page: number
  /** Part of the page above it. */
  readonly top: number
}

type Item = Awaited<ReturnType<PDFDocumentProxy['getOutline']>>[number]

const mostLevels = 3
const mostEntries = 2000
/** A long title stands on several lines. */
const mostLines = 3

const slideAlone = /^(?:slide|page|幻灯片) ?\d{1,3}$/i
/** TeX lists the brackets of a formula as "426830A. */
const bracketOfTex = /"\d{6}[\dA-F]\s?/g
/** Presentation programs put it before each title. */
const numberOfSlide = /^(?:slide|幻灯片) ?\d{1,3}\s?[:：]\s*/i

/** Empty where the file lists nothing that tells its parts from each other, such as "Slide 1", "Slide 2". */
export async function outlineOf(document: PDFDocumentProxy): Promise<OutlineEntry[]> {
  const entries: OutlineEntry[] = []
  const collect = async (items: readonly Item[], level: number) => {
    for (const { title, dest, items: below } of items) {
      if (entries.length >= mostEntries) return
      const place = await placeOf(document, dest).catch(() => undefined)
      const clean = title.replace(bracketOfTex, '').replace(/\s+/g, ' ').trim().replace(numberOfSlide, '')
      if (place && /\p{L}/u.test(clean) && !slideAlone.test(clean))
        entries.push({ title: clean, level, ...place })
      if (level < mostLevels) await collect(below, level + 1)
    }
  }
  // A broken list is no reason to refuse the text.
  await collect((await document.getOutline().catch(() => null)) ?? [], 1)
  const kinds = new Set(entries.map(({ title }) => title.replace(/\d+/g, '')))
  // A program that has guessed them cuts off what is too long for a title.
  const areGuessed = entries.some(({ title }) => /\S{3}\.\.\.$/.test(title) && title.length > 40)
  return kinds.size < 2 || areGuessed
    ? []
    : entries.sort((one, other) => one.page - other.page || one.top - other.top)
}

async function placeOf(document: PDFDocumentProxy, dest: Item['dest']) {
  const [page, kind, ...numbers] =
    (typeof dest === 'string' ? await document.getDestination(dest) : dest) ?? []
  if (page === undefined || page === null) return undefined
  const index = typeof page === 'number' ? page : await document.getPageIndex(page)
  const y = { XYZ: numbers[1], FitH: numbers[0], FitBH: numbers[0], FitR: numbers[3] }[String(kind?.name)]
  if (typeof y !== 'number') return { page: index + 1, top: 0 }
  const viewport = (await document.getPage(index + 1)).getViewport({ scale: 1 })
  const [, top] = viewport.convertToViewportPoint(0, y) as [number, number]
  return { page: index + 1, top: top / viewport.height }
}

const startsNumbered = /^(?:\p{Lu}\.)?\d+\.\d/u

/** What the file lists are its headings. What only looks like one stands below them. */
export function headedBy<T extends Block>(
  outline: readonly OutlineEntry[],
  blocks: readonly T[],
): (T | Block)[] {
  const taken = new Set<number>()
  const headings = new Map<number, Block[]>()
  const unseen = new Set<Block>()
  const places = new Set<string>()
  for (const { title, level, page, top } of outline) {
    const { at, count } = placeAmong(blocks, { title, page, top }, taken)
    // Two can't begin at the same place, and of this one nothing stands there.
    if (count === 0 && places.has(`${page} ${top}`)) continue
    if (top > 0) places.add(`${page} ${top}`)
    const lines = blocks.slice(at, at + count)
    // Programs that write such lists forget spaces.
    const whole = lines.reduce((text, line) => joined(text, line.text), '') || title
    const text = titleAtEnd(whole, title) ?? whole
    const before = whole.slice(0, whole.length - text.length).trim()
    const heading = { text, level, page }
    if (count === 0) unseen.add(heading)
    const own = before ? [{ text: before, page }, heading] : [heading]
    headings.set(at, [...(headings.get(at) ?? []), ...own])
    for (const index of lines.keys()) taken.add(at + index)
  }
  const people = peopleIn(blocks.slice(0, Math.min(...headings.keys())))
  let depth = 0
  const headed: (T | Block)[] = []
  for (const [at, block] of [...blocks, undefined].entries()) {
    const own = headings.get(at) ?? []
    headed.push(...own)
    depth = own.at(-1)?.level ?? depth
    if (!block || taken.has(at)) continue
    const isBelow = block.level !== undefined && depth > 0
    const [title] = own.slice(-1)
    const isWithin =
      title && unseen.has(title) && startsNumbered.test(title.text) && block.text.startsWith(title.text)
    if (isWithin) headed.push({ ...block, text: block.text.slice(title.text.length).trim() })
    else if (people.has(block)) headed.push({ ...block, level: undefined })
    else headed.push(isBelow ? { ...block, level: depth < mostLevels ? depth + 1 : undefined } : block)
  }
  // Of a chapter that was scanned there is nothing but its title.
  return withMissingChapters(outline, headed)
    .reduceRight<(T | Block)[]>((kept, block) => {
      const next = kept.at(-1)
      const isEmpty = !next || (next.level ?? Number.POSITIVE_INFINITY) <= (block.level ?? 0)
      if (!unseen.has(block) || !isEmpty) kept.push(block)
      return kept
    }, [])
    .reverse()
}

/** Some list the first of their chapters, and what stands below all of them. */
function withMissingChapters<T extends Block>(outline: readonly OutlineEntry[], blocks: readonly T[]) {
  const isChapter = ({ text, level }: Block) => level !== undefined && isChapterHeading(text)
  const listed = outline.filter(({ title }) => isChapterHeading(title)).length
  return listed === 0 || blocks.filter(isChapter).length < listed + 2
    ? blocks
    : blocks.map((block) => (isChapter(block) ? { ...block, level: 0 } : block))
}

/** Where its words stand on its page, else what comes next below its place. */
function placeAmong(
  blocks: readonly Block[],
  { title, page, top }: Omit<OutlineEntry, 'level'>,
  taken: ReadonlySet<number>,
): { readonly at: number; readonly count: number } {
  const isThere = ({ page: own = 0 }: Block) => own >= page
  const from = blocks.findIndex(isThere)
  if (from < 0) return { at: blocks.length, count: 0 }
  // A list above may say the same.
  for (const looksLikeTitle of [true, false])
    for (let at = from; blocks[at]?.page === page; at++) {
      if (taken.has(at) || (looksLikeTitle && blocks[at]?.level === undefined)) continue
      for (let count = 1; count <= mostLines; count++) {
        const lines = blocks.slice(at, at + count).map(({ text }) => text)
        if (isTitle(lines.join(' '), title)) return { at, count }
      }
    }
  const isEnd = (block: Block, at: number) =>
    block.page === page && block.level !== undefined && !taken.has(at) && titleAtEnd(block.text, title)
  const end = blocks.findIndex(isEnd)
  if (end >= 0) return { at: end, count: 1 }
  const isBelow = ({ page: own, area }: Block) => own !== page || (area?.bottom ?? 1) > top
  const below = blocks.findIndex((block, at) => at >= from && !taken.has(at) && isBelow(block))
  return { at: below < 0 ? blocks.length : below, count: 0 }
}

const signsOf = (text: string) =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '')

const number =
  /^(chapter|appendix|section|part|第)?(?:[a-z]?\d{0,5}|[ivxlc]{1,6}|[零〇一二三四五六七八九十百]{1,5})[章节節篇部]?$/

/** With its number, where an example or a formula that stands close above was taken for its beginning. */
function titleAtEnd(text: string, title: string): string | undefined {
  if (!text.endsWith(title) || text === title) return undefined
  const before = text.slice(0, -title.length)
  if (!/\s$/.test(before)) return undefined
  if (/^[\d第]/.test(title)) return title
  const [, own = ''] = /\s(\d+\.[\d.]+\s*)$/.exec(before) ?? []
  const isNumber = number.test(signsOf(before)) && (own === '' || /^(?:\p{L}{2}|第)/u.test(before))
  return isNumber ? undefined : own + title
}

/** One of them may have a number before it that the other one lacks. */
function isTitle(text: string, title: string): boolean {
  const [shorter = '', longer = ''] = [signsOf(text), signsOf(title)].sort(
    (one, other) => one.length - other.length,
  )
  return (
    /\p{L}|^\d{2}/u.test(shorter) &&
    longer.endsWith(shorter) &&
    number.test(longer.slice(0, longer.length - shorter.length))
  )
}
