import { longest } from '../../../protocol/page_lengths.ts'
import type {
  ReaderLanguage,
  TranslationProgress,
  TranslationStart,
  Translations,
} from '../../../protocol/page_translation.ts'
import { labelAttributes, labelsOf } from './labels.ts'
import { isIn } from './language.ts'
import { Memory } from './memory.ts'
import { patternOf } from './numbers.ts'
import {
  type Block,
  blockAround,
  blockOf,
  findWords,
  inPieces,
  isLeftAlone,
  type Paragraph,
  put,
  readBlock,
  refusesTranslation,
} from './paragraphs.ts'
import {
  forgetTranslations,
  isOurs,
  noteContest,
  originalOf,
  showOriginals,
  showTranslations,
  type Words,
} from './texts.ts'
import { lettersOf, TypedText } from './typed_text.ts'
import { WaitingMarks } from './waiting_mark.ts'

interface Batch {
  readonly sources: readonly string[]
  readonly unanswered: Set<string>
}

interface Wanted {
  readonly paragraph: Paragraph
  readonly distance: Distance
  readonly top: number
}

const distances = { inSight: 0, near: 1, far: 2 } as const
type Distance = (typeof distances)[keyof typeof distances]

interface TranslatorLink {
  ask(batch: number, title: string, texts: readonly string[]): void
  tellProgress(progress: TranslationProgress): void
  tellSpent(): void
}

/** The first words are to come soon, the rest at a fair price. */
const firstBatchLetters = 500
const batchLetters = 2000
const batchTexts = 40
const mostBatches = 3
/** One is left for what somebody scrolls to meanwhile. */
const mostFarBatches = 2
/** Of what nobody has come near to yet, so much is read at once. */
const mostFarBlocks = 200
const calmMs = 120
/** Of the screen: what is asked for beyond its edges before the rest. */
const above = 0.5
const below = 1
/** Without a pause of ours between them. */
const mostPasses = 25
const restMs = 1000
/** Of what a page adds at once, so many are put into place before they are drawn, and the rest when it is near. */
const mostAtOnce = 500
const sampled = 400
const tellingLetters = 1000
const drawnMs = 40
const longestFlightMs = 600
const writtenMs = 800
const lookMs = 200

/** Puts a document's text into another language, where it stands: what is in sight, what is near, and then the rest. */
export class PageTranslator {
  readonly #link: TranslatorLink
  readonly #marks = new WaitingMarks()
  #memory = new Memory()
  #language: ReaderLanguage | undefined
  #isOn = false
  #isPaused = false
  /** Whether texts that are too short to tell are in another language than the reader's. */
  #isForeign = true
  #spentLetters = 0

  #blocks = new WeakMap<Block, readonly Paragraph[]>()
  /** With words in them that are not read yet. */
  readonly #unread = new Set<Element>()
  /** Read, and still in their original. */
  readonly #open = new Set<Paragraph>()
  /** What the page has written in the place of other words. */
  readonly #changeTimesMs = new WeakMap<Paragraph, number>()
  /** Whose marks have come back wrong. */
  readonly #inPieces = new Set<string>()
  readonly #misses = new Map<string, number>()

  readonly #batches = new Map<number, Batch>()
  #lastBatch = 0
  readonly #asked = new Set<string>()
  /** Of a hundred ages one is asked for, and the others follow it. */
  readonly #askedPatterns = new Set<string>()
  /** In sight, and asked for. */
  readonly #awaited = new Set<Paragraph>()
  /** As of the last look. */
  #isWhole = false
  /** As last told; nothing before the first look after a press. */
  #progress: TranslationProgress | undefined
  #timer: ReturnType<typeof setTimeout> | undefined
  #looksAtMs = 0
  #passes = 0

  readonly #sight = new IntersectionObserver((entries) => this.#onSight(entries), {
    rootMargin: `${above * 100}% 0px ${below * 100}%`,
    scrollMargin: '50%',
    // Of tens of thousands of places in a long page, the engine else works out each before every frame.
    delay: lookMs,
  } as IntersectionObserverInit)
  readonly #changes = new MutationObserver((changes) => this.#onChanges(changes))
  #roots: Node[] = []

  constructor(link: TranslatorLink) {
    this.#link = link
  }

  begin(language: ReaderLanguage): TranslationStart {
    if (refusesTranslation()) return 'refused'
    if (this.#language !== language) {
      this.showOriginal()
      forgetTranslations()
      this.#memory = new Memory()
      this.#misses.clear()
      this.#language = language
    }
    this.#spentLetters = 0
    this.#isPaused = false
    this.#isWhole = false
    this.#progress = undefined
    if (this.#isOn) {
      this.#lookSoon()
      return 'begun'
    }
    this.#isOn = true
    if (!showTranslations()) return this.#start()
    // What is known is to be seen at once.
    setTimeout(() => this.#isOn && this.#roots.length === 0 && this.#start(), drawnMs)
    return 'begun'
  }

  #start(): TranslationStart {
    const texts = this.#follow(document)
    this.#isForeign = this.#isMostlyForeign(texts)
    // More may be on its way.
    if (
      document.readyState === 'complete' &&
      !texts.some((text) => this.#isForeignText(originalOf(text), text))
    ) {
      this.showOriginal()
      return texts.length > 0 ? 'readable' : 'empty'
    }
    addEventListener('scroll', this.#onScroll, { capture: true, passive: true })
    return 'begun'
  }

  /** What is known stays known. */
  showOriginal(): void {
    this.#isOn = false
    removeEventListener('scroll', this.#onScroll, { capture: true })
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#changes.disconnect()
    this.#sight.disconnect()
    this.#roots = []
    this.#marks.clear()
    this.#batches.clear()
    this.#asked.clear()
    this.#askedPatterns.clear()
    this.#awaited.clear()
    this.#open.clear()
    this.#blocks = new WeakMap()
    this.#unread.clear()
    showOriginals()
  }

  take({ batch: number, texts, end }: Translations): void {
    const batch = this.#batches.get(number)
    if (!batch) return
    const come = new Set<string>()
    for (const [index, translation] of texts) {
      const source = batch.sources[index]
      if (source === undefined || !batch.unanswered.delete(source)) continue
      this.#forgetAsked(source)
      this.#memory.learn(source, translation)
      come.add(patternOf(source))
    }
    if (come.size > 0) this.#putKnown([...this.#open].filter(({ source }) => come.has(patternOf(source))))
    if (end) {
      this.#batches.delete(number)
      for (const source of batch.unanswered) {
        this.#forgetAsked(source)
        if (end === 'done') this.#misses.set(source, (this.#misses.get(source) ?? 0) + 1)
      }
      if (end === 'failed') this.#isPaused = true
      this.#lookSoon()
    }
    for (const paragraph of this.#awaited) if (!this.#isAskedFor(paragraph.source)) this.#endWait(paragraph)
    this.#tellProgress()
  }

  /** Whether nothing is left to be translated, also of what the page shows only now. */
  lookAgain(): boolean {
    if (this.#isOn) this.#look()
    return this.#isWhole
  }

  /** All that is in this text of the page comes before the rest of it, also what is not seen there. */
  want(text: string): void {
    if (!this.#isOn) return
    // It is about to begin, or rests.
    if (this.#roots.length === 0) return void setTimeout(() => this.want(text), calmMs)
    const letters = lettersOf(text)
    const unread = new Set<Block>()
    for (const node of this.#roots.flatMap((root) => findWords(root).texts)) {
      if (isOurs(node) || !letters.includes(lettersOf(node.data))) continue
      const block = blockAround(node)
      if (block && !this.#blocks.has(block)) unread.add(block)
    }
    this.#read(unread)
    this.#lookSoon()
  }

  #follow(root: Node): Words[] {
    const found = findWords(root)
    for (const element of found.elements) {
      this.#sight.observe(element)
      this.#unread.add(element)
    }
    if (root instanceof Document || root instanceof ShadowRoot) {
      this.#changes.observe(root, {
        subtree: true,
        childList: true,
        characterData: true,
        attributeFilter: labelAttributes,
      })
      this.#roots.push(root)
    }
    const isNew = (each: ShadowRoot) => !this.#roots.includes(each)
    return [...found.texts, ...found.roots.filter(isNew).flatMap((each) => this.#follow(each))]
  }

  #onSight(entries: readonly IntersectionObserverEntry[]): void {
    const blocks = new Set<Block>()
    for (const { target, isIntersecting, boundingClientRect: place } of entries) {
      if (!isIntersecting) {
        // It may have no place of its own, while what is in it is seen.
        const isEmpty = place.width === 0 && place.height === 0
        if (isEmpty && getComputedStyle(target).display === 'contents') blocks.add(blockOf(target))
        continue
      }
      for (const block of this.#comeTo(target)) blocks.add(block)
    }
    this.#read(blocks)
    // Whoever pressed hears of it also when there is nothing to wait for.
    if (this.#progress === undefined) this.#lookSoon()
  }

  #comeTo(element: Element): Block[] {
    this.#sight.unobserve(element)
    this.#unread.delete(element)
    return element.shadowRoot ? [blockOf(element), element.shadowRoot] : [blockOf(element)]
  }

  /** Reads some of what nobody has come near to. Answers whether there was any; what is hidden waits until it is shown. */
  #readOn(): boolean {
    const blocks = new Set<Block>()
    for (const element of this.#unread) {
      if (blocks.size >= mostFarBlocks) break
      if (!element.checkVisibility()) continue
      for (const block of this.#comeTo(element)) if (!this.#blocks.has(block)) blocks.add(block)
    }
    this.#read(blocks)
    return blocks.size > 0
  }

  #read(blocks: Iterable<Block>): void {
    const read: Paragraph[] = []
    for (const block of blocks) {
      const before = this.#blocks.get(block)
      for (const paragraph of before ?? []) this.#open.delete(paragraph)
      const paragraphs = readBlock(block).flatMap((each) =>
        this.#inPieces.has(each.source) ? inPieces(each) : [each],
      )
      this.#blocks.set(block, paragraphs)
      for (const paragraph of paragraphs) {
        const same = before?.find(({ source }) => source === paragraph.source)
        const isNew = !before || paragraph.isPart
        const changedMs = same ? this.#changeTimesMs.get(same) : isNew ? undefined : performance.now()
        if (changedMs !== undefined) this.#changeTimesMs.set(paragraph, changedMs)
        this.#open.add(paragraph)
        read.push(paragraph)
      }
    }
    if (read.length === 0) return
    this.#putKnown(read)
    this.#lookSoon()
  }

  #putKnown(paragraphs: readonly Paragraph[]): void {
    const broken = new Set<Block>()
    for (const paragraph of paragraphs) {
      const translation = this.#memory.recall(paragraph.source)
      if (translation === undefined) continue
      this.#open.delete(paragraph)
      if (!put(translation, paragraph) && paragraph.pieces.length > 1) {
        this.#inPieces.add(paragraph.source)
        const block = blockAround(paragraph.pieces[0]?.node as Text)
        if (block) broken.add(block)
      }
      this.#endWait(paragraph)
    }
    if (broken.size > 0) this.#read(broken)
  }

  #onChanges(changes: readonly MutationRecord[]): void {
    const blocks = new Set<Block>()
    const note = (block: Block | undefined) => {
      if (block?.isConnected && !isLeftAlone(block)) blocks.add(block)
    }
    const left = new Map<Node, boolean>()
    for (const { type, target, addedNodes, attributeName } of changes) {
      if (type === 'characterData') {
        if (!(target instanceof Text) || isOurs(target)) continue
        noteContest(target)
        note(blockAround(target))
        continue
      }
      if (type === 'attributes') {
        const label = labelsOf(target as Element).find(({ attribute }) => attribute === attributeName)
        if (!label || isOurs(label)) continue
        noteContest(label)
        if (target.isConnected && target.parentNode && !isLeftAlone(target.parentNode))
          blocks.add(blockOf(target as Element))
        continue
      }
      if (!target.isConnected || left.getOrInsertComputed(target, isLeftAlone)) continue
      if (target instanceof ShadowRoot) note(target)
      else if (target instanceof Element && this.#blocks.has(blockOf(target))) note(blockOf(target))
      for (const node of addedNodes) {
        if (!node.isConnected) continue
        this.#follow(node)
        for (const element of findWords(node).elements)
          if (blocks.size < mostAtOnce) blocks.add(blockOf(element))
      }
    }
    if (blocks.size === 0) return
    // A page that writes itself anew whenever we change it would never let go.
    if (++this.#passes === 1)
      setTimeout(() => {
        this.#passes = 0
      })
    if (this.#passes > mostPasses) this.#rest()
    else this.#read(blocks)
  }

  #rest(): void {
    this.#changes.disconnect()
    this.#roots = []
    setTimeout(() => this.#isOn && this.#follow(document), restMs)
  }

  /** What somebody flies past is not asked for: what they come to would wait behind it. */
  readonly #onScroll = (): void => {
    const now = performance.now()
    if (this.#timer === undefined) this.#looksAtMs = now + longestFlightMs
    else if (now < this.#looksAtMs) {
      clearTimeout(this.#timer)
      this.#timer = undefined
    }
    this.#lookSoon()
  }

  readonly #lookSoon = (): void => {
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined
      if (this.#isOn) this.#look()
    }, calmMs)
  }

  /** Asks for what is in sight, then for what is near, and for the rest once nobody waits. */
  #look(): void {
    // What somebody has typed isn't known while the page rests.
    if (this.#roots.length === 0) {
      this.#lookSoon()
      return
    }
    for (const element of this.#unread) if (!element.isConnected) this.#unread.delete(element)
    const wanted: Wanted[] = []
    const typed = new TypedText(this.#roots)
    for (const paragraph of this.#open) {
      const [first] = paragraph.pieces
      const changedMs = this.#changeTimesMs.get(paragraph) ?? Number.NEGATIVE_INFINITY
      if (!first?.node.isConnected || !this.#needsTranslation(paragraph)) this.#open.delete(paragraph)
      // It may still be being written, and each word more would ask for all of it anew.
      else if (performance.now() - changedMs < writtenMs) this.#lookSoon()
      else if (!typed.isIn(paragraph.source)) wanted.push({ paragraph, ...placeOf(paragraph) })
    }
    wanted.sort((a, b) => a.distance - b.distance || a.top - b.top)
    for (const { paragraph, distance } of wanted)
      if (distance === distances.inSight && this.#isAskedFor(paragraph.source)) this.#await(paragraph)
    const rest = wanted.filter(({ paragraph }) => !this.#isAskedFor(paragraph.source))
    const title = typed.isIn(document.title) ? '' : document.title.slice(0, 200)
    for (let [next] = rest; next && !this.#isPaused; [next] = rest) {
      const isFar = next.distance === distances.far
      if (this.#batches.size >= (isFar ? mostFarBatches : mostBatches) || (isFar && this.#awaited.size > 0))
        break
      this.#ask(rest, title)
    }
    const isAllAsked = rest.length === 0 && !this.#isPaused
    const hasMore = isAllAsked && this.#readOn()
    if (hasMore) this.#lookSoon()
    this.#isWhole = isAllAsked && !hasMore && this.#batches.size === 0
    // Nobody knows yet whether something in sight is among it.
    if (!hasMore) this.#tellProgress()
  }

  /** Takes from the beginning what fits into one request. */
  #ask(rest: Wanted[], title: string): void {
    const mostLetters = this.#spentLetters === 0 ? firstBatchLetters : batchLetters
    const distance = rest[0]?.distance
    const sources = new Set<string>()
    let letters = 0
    for (let [next] = rest; next && sources.size < batchTexts; [next] = rest) {
      if (next.distance !== distance) break
      const { source } = next.paragraph
      if (!this.#isAskedFor(source)) {
        if (sources.size > 0 && letters + source.length > mostLetters) break
        if (this.#spentLetters + letters + source.length > longest.translated) {
          this.#isPaused = true
          this.#link.tellSpent()
          break
        }
        letters += source.length
        sources.add(source)
        this.#asked.add(source)
        this.#askedPatterns.add(patternOf(source))
      }
      if (distance === distances.inSight) this.#await(next.paragraph)
      rest.shift()
    }
    if (sources.size === 0) return
    this.#spentLetters += letters
    const texts = [...sources]
    this.#batches.set(++this.#lastBatch, { sources: texts, unanswered: sources })
    this.#link.ask(this.#lastBatch, title, texts)
  }

  #isAskedFor(source: string): boolean {
    if (this.#asked.has(source)) return true
    return !this.#memory.knowsLike(source) && this.#askedPatterns.has(patternOf(source))
  }

  #forgetAsked(source: string): void {
    this.#asked.delete(source)
    this.#askedPatterns.delete(patternOf(source))
  }

  #await(paragraph: Paragraph): void {
    if (this.#awaited.has(paragraph)) return
    this.#awaited.add(paragraph)
    this.#marks.add(paragraph)
  }

  #endWait(paragraph: Paragraph): void {
    if (this.#awaited.delete(paragraph)) this.#marks.remove(paragraph)
  }

  #tellProgress(): void {
    const progress = this.#awaited.size > 0 ? 'begun' : this.#isWhole ? 'whole' : 'inSight'
    if (progress === this.#progress) return
    this.#progress = progress
    this.#link.tellProgress(progress)
  }

  #needsTranslation({ source, pieces, isPart }: Paragraph): boolean {
    if ((this.#misses.get(source) ?? 0) > 1) return false
    return isPart || this.#isForeignText(source.replace(/<\/?m\d+>/g, ' '), pieces[0]?.node)
  }

  #isForeignText(text: string, node: Words | undefined): boolean {
    const language = this.#language as ReaderLanguage
    const isReadable = isIn(text.slice(0, tellingLetters), language)
    if (isReadable !== undefined) return !isReadable
    const told = node?.parentElement?.closest('[lang]:not(html, body)')?.getAttribute('lang')
    return told ? !told.toLowerCase().startsWith(language) : this.#isForeign
  }

  #isMostlyForeign(texts: readonly Words[]): boolean {
    const language = this.#language as ReaderLanguage
    let balance = 0
    for (const text of texts.filter(({ data }) => data.length > 10).slice(0, sampled)) {
      const told = originalOf(text).slice(0, tellingLetters)
      const isReadable = isIn(told, language)
      if (isReadable !== undefined) balance += isReadable ? -told.length : told.length
    }
    return balance === 0 ? !document.documentElement.lang.toLowerCase().startsWith(language) : balance > 0
  }
}

function placeOf({ pieces }: Paragraph): Omit<Wanted, 'paragraph'> {
  const [first, last] = [pieces[0]?.node, pieces.at(-1)?.node]
  if (!first || !last) return { distance: distances.far, top: 0 }
  const { top, bottom, left, right } = drawnPlace(first, last).getBoundingClientRect()
  if (bottom < -above * innerHeight || top > (1 + below) * innerHeight)
    return { distance: distances.far, top }
  const isSeen = first.parentElement?.checkVisibility({ opacityProperty: true, visibilityProperty: true })
  const isInSight = !!isSeen && bottom > 0 && top < innerHeight && right > 0 && left < innerWidth
  return { distance: isInSight ? distances.inSight : distances.near, top }
}

function drawnPlace(first: Words, last: Words): Element | Range {
  if (!(first instanceof Text && last instanceof Text))
    // An option has no place until its list is open.
    return first.parentElement?.closest('select') ?? (first.parentElement as Element)
  const range = new Range()
  range.setStartBefore(first)
  range.setEndAfter(last)
  return range
}
