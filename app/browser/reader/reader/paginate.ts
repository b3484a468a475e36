import { StateError } from '../../../platform/state_error.ts'
import type { ReaderBlock, ReaderDocument } from './reader_document.ts'

/** The part of a block that stands on one page. */
export interface ReaderFragment {
  readonly block: ReaderBlock
  /** In the block's text; `end` is behind the last character. */
  readonly start: number
  readonly end: number
  readonly height: number
  /** Before the next fragment. */
  readonly gapAfter: number
}

export type ReaderPageContent = readonly ReaderFragment[]

/** The lines of one block. Each call goes on where the last one has ended. */
export interface BlockLines {
  /** As many lines as fit into the height; `end` is that of the text so far. */
  take(height: number): { readonly end: number; readonly height: number }
}

export interface PageMeasures {
  readonly width: number
  readonly height: number
  readonly fontSize: number
  /** Addresses of images that can't be had: they only say what they would show. */
  readonly missingImages?: ReadonlySet<string>
}

/** Lengths in the browser are rounded. */
const tolerance = 0.01

/** Gives one page after the other. Each is laid out when it is asked for. */
export function* paginateReaderDocument(
  { blocks }: Pick<ReaderDocument, 'blocks'>,
  { width, height, fontSize, missingImages }: PageMeasures,
  linesOf: (blockIndex: number) => BlockLines,
): Generator<ReaderPageContent, void> {
  const page = new GrowingPage(height, 0.55 * fontSize)
  for (const [index, block] of blocks.entries()) {
    const { length } = block.text
    if (block.imageUrl) {
      const shownWidth = Math.min(width, block.imageWidth ?? width)
      const highest = missingImages?.has(block.imageUrl) ? 3 * fontSize : 0.65 * height
      const imageHeight = Math.min(shownWidth / block.aspectRatio, highest)
      while (imageHeight > page.room && !page.isEmpty) yield page.finish()
      page.add({ block, start: 0, end: length, height: imageHeight })
      continue
    }
    const lines = linesOf(index)
    for (let start = 0; start < length; ) {
      const taken = lines.take(page.room + tolerance)
      if (taken.end > start) page.add({ block, start, end: taken.end, height: taken.height })
      else if (page.isEmpty) throw new StateError('Reader viewport cannot fit one line of text.')
      start = taken.end
      if (start < length) yield page.finish()
    }
  }
  if (!page.isEmpty) yield page.finish({ isLast: true })
}

class GrowingPage {
  readonly #height: number
  readonly #gap: number
  #fragments: ReaderFragment[] = []
  #used = 0

  constructor(height: number, gap: number) {
    this.#height = height
    this.#gap = gap
  }

  get isEmpty(): boolean {
    return this.#fragments.length === 0
  }

  get room(): number {
    return this.#height - this.#used
  }

  add(fragment: Omit<ReaderFragment, 'gapAfter'>): void {
    this.#used += fragment.height
    const isWhole = fragment.end === fragment.block.text.length
    const gapAfter = isWhole ? Math.min(this.#gap, Math.max(0, this.room)) : 0
    this.#used += gapAfter
    this.#fragments.push({ ...fragment, gapAfter })
  }

  /** A heading at the end goes on to the next page, with what it stands over. */
  finish({ isLast = false } = {}): ReaderPageContent {
    const ends = this.#fragments.findLastIndex(({ block }) => block.kind !== 'heading') + 1
    const count = isLast || ends === 0 ? this.#fragments.length : ends
    const finished = this.#fragments.slice(0, count)
    const moved = this.#fragments.slice(count)
    this.#fragments = []
    this.#used = 0
    for (const fragment of moved) this.add(fragment)
    return finished
  }
}

export function firstOffsetOf(page: ReaderPageContent): number {
  const [first] = page
  return first ? first.block.offset + first.start : 0
}

/** The last page that begins at the offset or before it. */
export function readerPageOfOffset(pages: readonly ReaderPageContent[], offset: number): number {
  let [low, high] = [0, pages.length]
  while (high - low > 1) {
    const middle = (low + high) >> 1
    if (firstOffsetOf(pages[middle] ?? []) <= offset) low = middle
    else high = middle
  }
  return low
}
