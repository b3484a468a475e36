import { longest } from '../../../protocol/page_lengths.ts'
import type { ReaderLanguage, TranslationStart, Translations } from '../../../protocol/page_translation.ts'
import { isIn } from './language.ts'
import { Memory } from './memory.ts'
import { patternOf } from './numbers.ts'
import {
  type Block,
  blockAround,
  elementOf,
  inPieces,
  isLeftAlone,
  type Paragraph,
  put,
  readBlock,
  refusesTranslation,
  runsOn,
} from './paragraphs.ts'
import { forgetTranslations, isOurs, noteContest, showOriginals, showTranslations } from './texts.ts'
import { WaitingMarks } from './waiting_mark.ts'

interface Batch {
  readonly number: number
  readonly sources: readonly string[]
  readonly unanswered: Set<string>
}

export interface TranslatorLink {
  ask(batch: number, texts: readonly string[]): void
  tellAwaited(isAwaited: boolean): void
  tellSpent(): void
}

/** The first words are to come soon, the rest at a fair price. */
const firstBatchLetters = 500
const batchLetters = 2000
const batchTexts = 40
const mostBatches = 3
const calmMs = 120
/** Of the screen: what is asked for beyond its edges. */
const above = 0.5
const below = 1
/** Without a pause of ours between them. */
const mostPasses = 25
const restMs = 1000
const sampled = 400
const drawnMs = 40

/** Puts a document's text into another language, where it stands, as it comes near. */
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

  readonly #blocks = new Map<Block, readonly Paragraph[]>()
  #known = new WeakSet<Block>()
  readonly #hidden = new WeakSet<Element>()
  readonly #near = new Set<Element>()
  readonly #put = new WeakSet<Paragraph>()
  /** Whose marks have come back wrong. */
  readonly #inPieces = new Set<string>()
  readonly #misses = new Map<string, number>()

  readonly #batches = new Map<number, Batch>()
  readonly #asked = new Set<string>()
  /** Of a hundred prices one is asked for, and the others follow it. */
  readonly #askedPatterns = new Set<string>()
  /** In sight, and asked for. */
  readonly #awaited = new Set<Paragraph>()
  #lastBatch = 0
  #isAwaited = false
  #timer: ReturnType<typeof setTimeout> | undefined
  #passes = 0

  readonly #sight = new IntersectionObserver((entries) => this.#onSight(entries), {
    rootMargin: `${above * 100}% 0px ${below * 100}%`,
    scrollMargin: '50%',
  } as IntersectionObserverInit)
  readonly #changes = new MutationObserver((changes) => this.#onChanges(changes))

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
    if (this.#isOn) {
      this.#lookSoon()
      return 'begun'
    }
    this.#isOn = true
    if (!showTranslations()) return this.#start()
    // What is known is to be seen at once.
    setTimeout(() => this.#isOn && this.#blocks.size === 0 && this.#start(), drawnMs)
    return 'begun'
  }

  #start(): TranslationStart {
    this.#read([document.body ?? document.documentElement])
    this.#isForeign = this.#isMostlyForeign()
    const paragraphs = [...this.#blocks.values()].flat()
    const hasForeign = paragraphs.some((paragraph) => this.#needsTranslation(paragraph))
    // More may be on its way.
    if (!hasForeign && document.readyState === 'complete') {
      this.showOriginal()
      return paragraphs.length > 0 ? 'readable' : 'empty'
    }
    for (const root of [document, ...this.#shadowRoots()]) this.#watch(root)
    addEventListener('scroll', this.#lookSoon, { capture: true, passive: true })
    this.#lookSoon()
    return 'begun'
  }

  /** What is known stays known. */
  showOriginal(): void {
    this.#isOn = false
    removeEventListener('scroll', this.#lookSoon, { capture: true })
    clearTimeout(this.#timer)
    this.#timer = undefined
    this.#changes.disconnect()
    this.#sight.disconnect()
    this.#marks.clear()
    this.#batches.clear()
    this.#asked.clear()
    this.#askedPatterns.clear()
    this.#awaited.clear()
    this.#blocks.clear()
    this.#near.clear()
    this.#known = new WeakSet()
    this.#tellAwaited()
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
    if (come.size > 0) this.#putNear((paragraph) => come.has(patternOf(paragraph.source)))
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
    this.#tellAwaited()
  }

  #watch(root: Node): void {
    this.#changes.observe(root, { subtree: true, childList: true, characterData: true })
  }

  *#shadowRoots(): Generator<ShadowRoot> {
    for (const block of this.#blocks.keys()) if (block instanceof ShadowRoot) yield block
  }

  /** With everything below; what is known already only if it is new there. */
  #read(blocks: readonly Block[], isNew = true): void {
    const pending = [...blocks]
    const asked = new Set(blocks)
    for (let block = pending.pop(); block; block = pending.pop()) {
      if (!isNew && !asked.has(block) && this.#known.has(block)) continue
      const element = elementOf(block)
      if (getComputedStyle(element).display === 'none') {
        // Until it is shown.
        this.#hidden.add(element)
        this.#sight.observe(element)
        continue
      }
      const found = readBlock(block)
      pending.push(...found.blocks)
      if (block instanceof ShadowRoot && this.#isOn && !this.#known.has(block)) this.#watch(block)
      this.#known.add(block)
      const paragraphs = found.paragraphs.flatMap((each) => this.#split(each))
      if (paragraphs.length === 0 && !(block instanceof ShadowRoot)) {
        this.#blocks.delete(block)
        continue
      }
      this.#blocks.set(block, paragraphs)
      this.#sight.observe(element)
      for (const paragraph of paragraphs) this.#putKnown(paragraph)
    }
  }

  #split(paragraph: Paragraph): Paragraph[] {
    return this.#inPieces.has(paragraph.source) ? inPieces(paragraph) : [paragraph]
  }

  #putNear(isMeant: (paragraph: Paragraph) => boolean): void {
    for (const [block, paragraphs] of this.#blocks)
      if (this.#near.has(elementOf(block)))
        for (const paragraph of paragraphs) if (isMeant(paragraph)) this.#putKnown(paragraph, block)
  }

  #putKnown(paragraph: Paragraph, block?: Block): void {
    if (this.#put.has(paragraph)) return
    const translation = this.#memory.recall(paragraph.source)
    if (translation === undefined) return
    this.#put.add(paragraph)
    if (!put(translation, paragraph) && paragraph.pieces.length > 1) {
      this.#inPieces.add(paragraph.source)
      const home = block ?? blockAround(paragraph.pieces[0]?.node as Text)
      const paragraphs = home && this.#blocks.get(home)
      if (paragraphs)
        this.#blocks.set(
          home,
          paragraphs.flatMap((each) => this.#split(each)),
        )
      this.#lookSoon()
    }
    this.#endWait(paragraph)
  }

  #endWait(paragraph: Paragraph): void {
    if (this.#awaited.delete(paragraph)) this.#marks.remove(paragraph)
  }

  #tellAwaited(): void {
    const isAwaited = this.#awaited.size > 0
    if (isAwaited === this.#isAwaited) return
    this.#isAwaited = isAwaited
    this.#link.tellAwaited(isAwaited)
  }

  #onSight(entries: readonly IntersectionObserverEntry[]): void {
    for (const { target, isIntersecting } of entries) {
      if (isIntersecting && this.#hidden.delete(target)) this.#read([target])
      if (isIntersecting) this.#near.add(target)
      else this.#near.delete(target)
      if (!target.isConnected) this.#sight.unobserve(target)
    }
    this.#lookSoon()
  }

  #onChanges(changes: readonly MutationRecord[]): void {
    const changed = new Set<Block>()
    const added = new Set<Block>()
    const note = (block: Block | undefined) => block?.isConnected && changed.add(block)
    for (const { type, target, addedNodes, removedNodes } of changes) {
      if (type === 'characterData') {
        if (!(target instanceof Text) || isOurs(target)) continue
        noteContest(target)
        note(blockAround(target))
        continue
      }
      const isBlock = target instanceof ShadowRoot || (target instanceof Element && !runsOn(target))
      if (addedNodes.length + removedNodes.length > 0) note(isBlock ? target : blockAround(target))
      for (const node of addedNodes) if (node instanceof Element && node.isConnected) added.add(node)
    }
    if (changed.size === 0) return
    // A page that writes itself anew whenever we change it would never let go.
    if (++this.#passes === 1)
      setTimeout(() => {
        this.#passes = 0
      })
    if (this.#passes > mostPasses) {
      this.#rest()
      return
    }
    const isFree = (block: Block) => !isLeftAlone(block)
    this.#read([...added].filter((block) => !runsOn(block as Element)).filter(isFree))
    this.#read([...changed].filter(isFree), false)
    this.#lookSoon()
  }

  #rest(): void {
    this.#changes.disconnect()
    setTimeout(() => {
      if (!this.#isOn) return
      for (const root of [document, ...this.#shadowRoots()]) this.#watch(root)
      this.#read([document.body ?? document.documentElement])
      this.#lookSoon()
    }, restMs)
  }

  readonly #lookSoon = (): void => {
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined
      if (this.#isOn) this.#look()
    }, calmMs)
  }

  /** Asks for what is in sight, then for what is near. */
  #look(): void {
    const wanted: { paragraph: Paragraph; isInSight: boolean; top: number }[] = []
    for (const [block, paragraphs] of this.#blocks) {
      const element = elementOf(block)
      if (!element.isConnected) this.#blocks.delete(block)
      else if (this.#near.has(element))
        for (const paragraph of paragraphs) {
          this.#putKnown(paragraph, block)
          if (this.#put.has(paragraph) || !this.#needsTranslation(paragraph)) continue
          const place = placeOf(paragraph, element)
          if (place) wanted.push({ paragraph, ...place })
        }
    }
    wanted.sort((a, b) => Number(b.isInSight) - Number(a.isInSight) || a.top - b.top)
    for (const { paragraph, isInSight } of wanted)
      if (isInSight && this.#isAskedFor(paragraph.source)) this.#await(paragraph)
    const rest = wanted.filter(({ paragraph }) => !this.#isAskedFor(paragraph.source))
    while (rest.length > 0 && this.#batches.size < mostBatches && !this.#isPaused) this.#ask(rest)
    this.#tellAwaited()
  }

  /** Takes from the beginning what fits into one request. */
  #ask(rest: { paragraph: Paragraph; isInSight: boolean }[]): void {
    const mostLetters = this.#spentLetters === 0 ? firstBatchLetters : batchLetters
    const isInSight = rest[0]?.isInSight
    const sources = new Set<string>()
    let letters = 0
    while (rest[0]?.isInSight === isInSight && sources.size < batchTexts) {
      const { paragraph } = rest[0] as (typeof rest)[number]
      const { source } = paragraph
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
      if (isInSight) this.#await(paragraph)
      rest.shift()
    }
    if (sources.size === 0) return
    this.#spentLetters += letters
    const number = ++this.#lastBatch
    this.#batches.set(number, { number, sources: [...sources], unanswered: sources })
    this.#link.ask(number, [...sources])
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

  #needsTranslation({ source, pieces }: Paragraph): boolean {
    if (!this.#language || (this.#misses.get(source) ?? 0) > 1) return false
    const isReadable = isIn(withoutMarks(source), this.#language)
    if (isReadable !== undefined) return !isReadable
    const told = pieces[0]?.node.parentElement?.closest('[lang]:not(html, body)')?.getAttribute('lang')
    return told ? !told.toLowerCase().startsWith(this.#language) : this.#isForeign
  }

  #isMostlyForeign(): boolean {
    const language = this.#language as ReaderLanguage
    let balance = 0
    const long = [...this.#blocks.values()].flat().filter(({ source }) => source.length > 20)
    for (const { source } of long.slice(0, sampled)) {
      const isReadable = isIn(withoutMarks(source), language)
      if (isReadable !== undefined) balance += isReadable ? -source.length : source.length
    }
    return balance === 0 ? !document.documentElement.lang.toLowerCase().startsWith(language) : balance > 0
  }
}

const withoutMarks = (text: string): string => text.replace(/<\/?m\d+>/g, ' ')

/** Nothing for what is far, though it stands in a block that is near. */
function placeOf(
  { pieces }: Paragraph,
  element: Element,
): { readonly isInSight: boolean; readonly top: number } | undefined {
  const [first, last] = [pieces[0]?.node, pieces.at(-1)?.node]
  if (!first || !last) return undefined
  const range = new Range()
  range.setStartBefore(first)
  range.setEndAfter(last)
  const own = range.getBoundingClientRect()
  // An option has no place until its list is open.
  const { top, bottom, left, right } =
    element instanceof HTMLSelectElement ? element.getBoundingClientRect() : own
  if (bottom < -above * innerHeight || top > (1 + below) * innerHeight) return undefined
  const isSeen = first.parentElement?.checkVisibility({ opacityProperty: true, visibilityProperty: true })
  const isInSight = !!isSeen && bottom > 0 && top < innerHeight && right > 0 && left < innerWidth
  return { isInSight, top }
}
