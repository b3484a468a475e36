import { atom } from 'jotai'
import { decodedPart } from '../../../../protocol/decoded_address.ts'
import type { FormulaDrawing } from '../../../design/formulas/formula_drawing.ts'
import { AnimatedValue, easeOutCubic } from '../../../design/motion/motion.ts'
import { appLifecycleProvider } from '../../../platform/app_lifecycle.ts'
import { store } from '../../../platform/store.ts'
import type { ReaderKeyEntry } from '../../../settings/preferences/reader_preference.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { openTab } from '../../workspace/workspace.ts'
import { ArticleImages } from './article_images.ts'
import {
  type AreaSize,
  layOutArticle,
  needsOtherPages,
  type PageFormat,
  pageFormatOf,
  type ReaderLayout,
} from './lay_out_article.ts'
import { firstOffsetOf, readerPageOfOffset } from './paginate.ts'
import type { ReaderBlock, ReaderDocument } from './reader_document.ts'
import {
  articleAddress,
  articleRecordOf,
  changeArticleRecord,
  readerPreferencesProvider,
} from './reader_records.ts'
import { readerQuoteAt, resolveReaderEntry, samePlaceIn } from './reading_place.ts'

interface ReaderState {
  readonly layout?: ReaderLayout | undefined
  /** Why there are no pages. */
  readonly layoutError?: unknown
  /** The first one in sight. */
  readonly page: number
  /** Marked wherever it stands. */
  readonly query: string
  /** The person selects text: nothing turns pages but keys. */
  readonly isSelecting: boolean
  readonly hasWholeBar: boolean
  readonly isLeaving: boolean
}

/** Whatever shows the pages, and brings the person to another one. */
interface ReaderPager {
  goTo(page: number): void
  /** To what comes after what is in sight, or before it. */
  step(by: number): void
  /** Where leaves turn. */
  finishTurn?(): void
  /** Where pages scroll. */
  scrollLines?(by: number): void
}

const revealMs = 650
const saveDelayMs = 600
const pagesAhead = 6
/** Mostly several are missing. */
const imagesDelayMs = 200

/** An article open in the reader of one tab. It lasts while others are in front, with everything about it. */
export class ReaderSession {
  readonly tab: BrowserTabRuntime
  readonly formulas: FormulaDrawing | undefined
  readonly images: ArticleImages
  readonly stateProvider = atom<ReaderState>({
    page: 0,
    query: '',
    isSelecting: false,
    hasWholeBar: true,
    isLeaving: false,
  })
  /** What the person remembers of the article. */
  readonly recordProvider = atom((get) => articleRecordOf(get, this.original.article.url, this.tab.isPrivate))
  /** How much of the reader is seen over the page, from the top. */
  readonly reveal = new AnimatedValue(0)
  /** True once there is something to read. */
  readonly mounted = Promise.withResolvers<boolean>()
  pager: ReaderPager | undefined
  /** The reader's element, while its tab is in sight. */
  screen: HTMLElement | undefined
  /** As its author wrote it. What is remembered of the article are places in this one. */
  readonly original: ReaderDocument
  #article: ReaderDocument
  /** Takes the place of the one above once it has pages. */
  #nextArticle: ReaderDocument
  #headings: readonly ReaderBlock[]
  readonly #close: () => void
  readonly #ending = new AbortController()
  #offset: number
  #area: AreaSize | undefined
  #format: PageFormat | undefined
  #saveTimer: ReturnType<typeof setTimeout> | undefined
  readonly #missingImages = new Set<string>()
  #imagesTimer: ReturnType<typeof setTimeout> | undefined
  /** They asked for it before all pages were there. */
  #wantsEnd = false
  /** Somebody has been told that the place can't be saved, and wants to leave all the same. */
  #leavesUnsaved = false

  constructor(
    tab: BrowserTabRuntime,
    original: ReaderDocument,
    formulas: FormulaDrawing | undefined,
    close: () => void,
  ) {
    this.tab = tab
    this.original = original
    this.#article = original
    this.#nextArticle = original
    this.#headings = headingsIn(original)
    this.formulas = formulas
    this.images = new ArticleImages(tab)
    this.#close = close
    // Whoever turns to something else may not come back.
    this.lifetime.addEventListener('abort', store.sub(appLifecycleProvider, this.savePending))
    this.#offset = this.placeOf(store.get(this.recordProvider).position)
  }

  get article(): ReaderDocument {
    return this.#article
  }

  /** Headings below the title, with their offsets. */
  get headings(): readonly { readonly offset: number; readonly text: string }[] {
    return this.#headings
  }

  /** The same in another language. Whoever reads stays where they are. */
  takeArticle(article: ReaderDocument): void {
    if (article.text === this.#nextArticle.text) return
    this.#nextArticle = article
    this.#format = undefined
    if (!this.state.layout) this.#showNextArticle()
    this.layOut()
  }

  #showNextArticle(): void {
    if (this.#article === this.#nextArticle) return
    // Its leaf would come to lie on a page with other words.
    this.pager?.finishTurn?.()
    this.#offset = samePlaceIn(this.#nextArticle, this.#article, this.#offset)
    this.#article = this.#nextArticle
    this.#headings = headingsIn(this.#article)
  }

  get lifetime(): AbortSignal {
    return this.#ending.signal
  }

  get isRightToLeft(): boolean {
    return this.article.direction === 'rtl'
  }

  get state(): ReaderState {
    return store.get(this.stateProvider)
  }

  update(changes: Partial<ReaderState>): void {
    store.set(this.stateProvider, (state) => ({ ...state, ...changes }))
  }

  /** Where somebody reads, in the article's text. */
  get offset(): number {
    return this.#offset
  }

  /** The keyboard turns pages from now on. */
  focus(): void {
    this.screen?.focus({ preventScroll: true })
  }

  // Pages.

  /** Cuts new pages where the room or the look asks for them. */
  layOut(area = this.#area): void {
    if (!area) return
    this.#area = area
    const missingImages = new Set(this.#missingImages)
    const format = { ...pageFormatOf(store.get(readerPreferencesProvider), area), missingImages }
    const before = this.#format
    this.#format = format
    if (!needsOtherPages(before, format)) {
      const { layout } = this.state
      if (layout && format.look.flow !== before?.look.flow) this.update({ layout: { ...layout, format } })
      return
    }
    const article = this.#nextArticle
    const isCurrent = () =>
      this.#nextArticle === article && !!this.#format && !needsOtherPages(this.#format, format)
    layOutArticle({
      article,
      format,
      formulas: this.formulas,
      offset: () => samePlaceIn(article, this.#article, this.#offset),
      isCurrent,
      onPages: (layout) => this.#takePages({ ...layout, format: this.#format ?? format }),
    }).catch((error) => {
      if (!isCurrent()) return
      this.update({ layout: undefined, layoutError: error })
      this.#show()
    })
  }

  /** An image that can't be had leaves its room to the text, until it can. */
  noteImage(url: string, isMissing: boolean): void {
    if (this.#missingImages.has(url) === isMissing) return
    if (isMissing) this.#missingImages.add(url)
    else this.#missingImages.delete(url)
    clearTimeout(this.#imagesTimer)
    this.#imagesTimer = setTimeout(() => this.layOut(), imagesDelayMs)
  }

  /** Before the person turns to them: without one, its page may hold other text. */
  #loadNextImages(): void {
    const { layout, page } = this.state
    for (const { block } of layout?.pages.slice(page, page + pagesAhead).flat() ?? []) {
      const { imageUrl } = block
      if (imageUrl && !this.#missingImages.has(imageUrl))
        this.images.find(imageUrl).catch(() => this.noteImage(imageUrl, true))
    }
  }

  #takePages(layout: ReaderLayout): void {
    this.#showNextArticle()
    const page = spreadStart(readerPageOfOffset(layout.pages, this.#offset), layout)
    this.update({ layout, page, layoutError: undefined })
    this.#loadNextImages()
    this.#show()
    if (this.#wantsEnd && layout.isWhole) this.goToEnd()
  }

  #show(): void {
    if (this.reveal.value === 0 && !this.reveal.isAnimating) {
      void this.reveal.animateTo(1, { durationMs: revealMs, curve: easeOutCubic })
    }
    this.mounted.resolve(true)
  }

  /** The person has come to another page, or further on one that scrolls. */
  moveTo(page: number, offset?: number): void {
    const { layout } = this.state
    if (!layout) return
    this.#offset = offset ?? firstOffsetOf(layout.pages[page] ?? [])
    if (page !== this.state.page) this.update({ page })
    this.#loadNextImages()
    this.#saveSoon()
  }

  /** Where a heading, a bookmark or a match is. */
  goTo(offset: number): void {
    this.pager?.goTo(this.pageOf(offset))
  }

  goToEnd(): void {
    const { layout } = this.state
    this.#wantsEnd = !layout?.isWhole
    if (layout) this.pager?.goTo(layout.pages.length - 1)
  }

  pageOf(offset: number): number {
    const { layout } = this.state
    return layout ? spreadStart(readerPageOfOffset(layout.pages, offset), layout) : 0
  }

  chapterAt(offset: number): string {
    return (
      this.headings.findLast((heading) => heading.offset <= offset)?.text.trim() ?? this.article.article.title
    )
  }

  // What is remembered.

  #saveSoon(): void {
    clearTimeout(this.#saveTimer)
    this.#saveTimer = setTimeout(() => this.savePosition().catch(() => {}), saveDelayMs)
  }

  /** Fails with the reason, which the reader shows by itself. */
  async savePosition(): Promise<void> {
    clearTimeout(this.#saveTimer)
    this.#saveTimer = undefined
    const { url } = this.article.article
    const position = this.#entryHere()
    await changeArticleRecord(url, this.tab.isPrivate, { position })
  }

  /** What was not saved yet is now, without waiting for the end of a pause. */
  readonly savePending = (): void => {
    if (this.#saveTimer !== undefined) this.savePosition().catch(() => {})
  }

  #entryHere(): ReaderKeyEntry {
    return readerQuoteAt(this.original.text, samePlaceIn(this.original, this.article, this.#offset))
  }

  placeOf(entry: ReaderKeyEntry | undefined): number {
    return samePlaceIn(this.article, this.original, resolveReaderEntry(this.original.text, entry))
  }

  isInSight(entry: ReaderKeyEntry): boolean {
    return this.pageOf(this.placeOf(entry)) === this.state.page
  }

  /** Takes away all bookmarks in sight, or sets one. */
  async toggleBookmark(): Promise<void> {
    const { url } = this.article.article
    const { bookmarks } = store.get(this.recordProvider)
    const others = bookmarks.filter((entry) => !this.isInSight(entry))
    const isMarked = others.length < bookmarks.length
    const added = isMarked ? [] : [this.#entryHere()]
    await changeArticleRecord(url, this.tab.isPrivate, { bookmarks: [...others, ...added] }).catch(() => {})
  }

  // The way out.

  /** Back to the web page. Answers whether it has come to that. */
  async exit(): Promise<boolean> {
    if (this.state.isLeaving) return false
    this.update({ isLeaving: true })
    const isSaved = await this.savePosition().then(
      () => true,
      () => false,
    )
    if (!isSaved && !this.#leavesUnsaved) {
      this.#leavesUnsaved = true
      this.update({ isLeaving: false })
      return false
    }
    await this.reveal.animateTo(0, { durationMs: revealMs, curve: easeOutCubic })
    this.#close()
    return true
  }

  /** To a passage of the article it turns there; anything else is read on the page. */
  async openLink(url: string, { isBeside = false } = {}): Promise<void> {
    const passage = isBeside ? undefined : this.#passageAt(url)
    if (passage !== undefined) this.goTo(passage)
    else if (isBeside)
      await openTab({ windowId: this.tab.state.windowId, url, focus: false, openerTabId: this.tab.id })
    else if (await this.exit()) this.tab.navigation.load({ url })
  }

  #passageAt(url: string): number | undefined {
    const address = articleAddress(url)
    if (address === url || address !== articleAddress(this.article.article.url)) return undefined
    const name = url.slice(address.length + 1)
    return this.article.anchors.get(name) ?? this.article.anchors.get(decodedPart(name))
  }

  /** Its tab is about to show something else, or has closed. */
  end(): void {
    this.savePending()
    clearTimeout(this.#imagesTimer)
    this.#ending.abort()
    this.#format = undefined
    this.mounted.resolve(false)
    this.images.release()
  }
}

function headingsIn({ blocks }: ReaderDocument): readonly ReaderBlock[] {
  return blocks.slice(1).filter(({ kind }) => kind === 'heading')
}

function spreadStart(page: number, { format: { pagesPerSpread } }: ReaderLayout): number {
  return page - (page % pagesPerSpread)
}
