import { longest } from '../../../protocol/page_lengths.ts'
import {
  pageTranslationCommands,
  type ReaderLanguage,
  type TextsToTranslate,
  type TranslationBeginning,
  type TranslationNews,
  type TranslationProgress,
  type TranslationReports,
  type Translations,
  translateTexts,
} from '../../../protocol/page_translation.ts'
import { listenCore } from '../../core_bridge/runtime/core_link.ts'
import { nativeCoreService } from '../../core_bridge/runtime/native_core_service.ts'
import type { HandlePageMessage } from '../../webview/page_events.ts'
import type { VexlanWebViewController } from '../../webview/page_view.ts'

export type TranslationFailure = Extract<TranslationNews, { tag: 'failed' }>['code']

interface TranslationListener {
  progressed(progress: TranslationProgress): void
  /** More of the page is in other words. */
  changed(): void
  /** What is there stays; nothing more comes before the next `begin`. */
  failed(code: TranslationFailure, hasTexts: boolean): void
  /** The page is longer than one press is good for. */
  lettersSpent(): void
}

/** What a frame has asked for at once. */
interface Batch {
  readonly frameId: string
  readonly number: number
}

/** The translation of one page. Each of its frames says what it wants to have translated, and the core asks the model. */
export class PageTranslation {
  readonly #page: VexlanWebViewController
  readonly #listener: TranslationListener
  readonly #stopListening: readonly (() => void)[]
  readonly #requests = new Map<Batch, () => void>()
  /** By frame. */
  readonly #progress = new Map<string, TranslationProgress>()
  /** Not all frames have been told yet. */
  #isBeginning = false
  #language: ReaderLanguage = 'en'
  #letters = 0
  #hasTexts = false
  #hasFailed = false
  #hasEnded = false
  #waiting: PromiseWithResolvers<boolean> | undefined

  constructor(page: VexlanWebViewController, listener: TranslationListener) {
    this.#page = page
    this.#listener = listener
    const on = <N extends keyof TranslationReports>(
      name: N,
      handle: (value: TranslationReports[N], frameId: string) => void,
    ) => {
      const handleMessage: HandlePageMessage = (value, { frameId }) =>
        void handle(value as TranslationReports[N], frameId)
      return page.onPageMessage(name, handleMessage)
    }
    this.#stopListening = [
      on('textsToTranslate', (wish, frameId) => void this.#translate(wish, frameId)),
      on('translationProgress', (progress, frameId) => {
        this.#progress.set(frameId, progress)
        this.#tellProgress()
      }),
      on('translationLettersSpent', () => listener.lettersSpent()),
    ]
  }

  async begin(language: ReaderLanguage): Promise<Omit<TranslationBeginning, 'frameIds'>> {
    this.#language = language
    this.#letters = 0
    this.#hasFailed = false
    this.#progress.clear()
    this.#isBeginning = true
    const nothing: TranslationBeginning = { start: 'empty', frameIds: [], hasPdf: false }
    const begun = this.#page.callEngine(pageTranslationCommands.begin, { language }, nothing)
    const { start, frameIds, hasPdf } = await begun.finally(() => {
      this.#isBeginning = false
    })
    for (const frameId of frameIds) this.#progress.getOrInsert(frameId, 'begun')
    this.#tellProgress()
    return { start, hasPdf }
  }

  /** The page is as far as the frame that is furthest behind. */
  #tellProgress(): void {
    const steps = new Set(this.#progress.values())
    const progress = (['begun', 'inSight', 'whole'] as const).find((step) => steps.has(step))
    if (this.#isBeginning || !progress) return
    if (progress === 'whole') this.#endWaiting(true)
    this.#listener.progressed(progress)
  }

  /** Resolves once all that the page shows is in other words; to `false` when it goes back to its own, or goes. */
  async untilWhole(): Promise<boolean> {
    this.#waiting ??= Promise.withResolvers()
    const { promise } = this.#waiting
    if (await this.#page.callEngine(pageTranslationCommands.isWhole, {}, false)) this.#endWaiting(true)
    return promise
  }

  #endWaiting(isWhole: boolean): void {
    this.#waiting?.resolve(isWhole)
    this.#waiting = undefined
  }

  async showOriginal(): Promise<void> {
    this.end()
    await this.#page.callEngine(pageTranslationCommands.showOriginal, {}, undefined)
  }

  /** The document has gone, or shows its original. */
  end(): void {
    this.#hasEnded = true
    this.#endWaiting(false)
    for (const stop of [...this.#stopListening, ...this.#requests.values()]) stop()
    this.#requests.clear()
  }

  /** What is there stays; nothing more comes before the next `begin`. */
  pause(): void {
    this.#hasFailed = true
    for (const [batch, stop] of this.#requests) {
      stop()
      this.#tell(batch, { texts: [], end: 'failed' })
    }
    this.#requests.clear()
  }

  async #translate({ batch: number, title, texts }: TextsToTranslate, frameId: string): Promise<void> {
    const batch = { frameId, number }
    this.#letters += texts.reduce((sum, text) => sum + text.length, 0)
    // The page keeps to it by itself, unless somebody has taken it over.
    if (this.#letters > longest.translated || this.#hasFailed)
      return this.#tell(batch, { texts: [], end: 'failed' })
    await nativeCoreService.ensureInitialized()
    if (this.#hasEnded) return
    let failure: TranslationFailure | undefined
    const stop = listenCore(
      translateTexts,
      { language: this.#language, title, texts: [...texts] },
      {
        item: (news) => {
          if (news.tag === 'failed') failure = news.code
          else {
            this.#hasTexts = true
            this.#tell(batch, { texts: [[news.index, news.text]] })
          }
        },
        end: (error) => {
          this.#requests.delete(batch)
          if (error) failure = 'internal'
          // Whatever it has said, it was no translation.
          if (!failure && !this.#hasTexts && this.#requests.size === 0) failure = 'modelInvalidResponse'
          void this.#tell(batch, { texts: [], end: failure ? 'failed' : 'done' }).then(this.#listener.changed)
          if (failure && !this.#hasFailed) {
            this.#hasFailed = true
            this.#listener.failed(failure, this.#hasTexts)
          }
        },
      },
    )
    this.#requests.set(batch, stop)
  }

  /** Resolves when the page has them. */
  async #tell({ frameId, number }: Batch, answer: Omit<Translations, 'batch'>): Promise<void> {
    const translations: Translations = { batch: number, ...answer }
    // The document may have gone meanwhile.
    await this.#page.askPage('takeTranslations', translations, frameId).catch(() => {})
  }
}
