import type { Channels } from '../../host/channels.ts'
import { inTime } from '../../host/time_limit.ts'
import {
  pageTranslationCommands as commands,
  type ReaderLanguage,
  type TranslationBeginning,
  type TranslationReports,
  type TranslationStart,
} from '../../protocol/page_translation.ts'
import { pageViewEvents } from '../../protocol/page_views.ts'
import { framesInSight } from './frames_in_sight.ts'
import type { LiveView } from './live_view.ts'
import { readPageScript } from './page_scripts.ts'

const answersWithinMs = 2000

export function servePageTranslation(channels: Channels, viewOf: (viewId: number) => LiveView): void {
  const translations = new WeakMap<LiveView, ViewTranslation>()
  const of = (viewId: number) =>
    translations.getOrInsertComputed(viewOf(viewId), (view) => new ViewTranslation(view))
  channels.serve(commands.begin, ({ viewId, language }) => of(viewId).begin(language))
  channels.serve(commands.isWhole, ({ viewId }) => of(viewId).isWhole())
  channels.serve(commands.showOriginal, ({ viewId }) => of(viewId).showOriginal())
}

/** A page and the frames in sight, each of which translates itself. */
class ViewTranslation {
  readonly #view: LiveView
  #language: ReaderLanguage | undefined
  readonly #frameIds = new Set<string>()

  constructor(view: LiveView) {
    this.#view = view
    view.onEachSession((session) => {
      session.on('Page.frameNavigated', ({ frame }) => this.#leave(frame.id))
      session.on('Page.frameDetached', ({ frameId, reason }) => {
        if (reason === 'remove') this.#leave(frameId)
      })
      // Such as the next letter, beside the list of all.
      session.on('Page.frameStoppedLoading', ({ frameId }) => {
        if (frameId !== view.targetId) void this.#beginInFrames().catch(() => {})
      })
    })
  }

  async begin(language: ReaderLanguage): Promise<TranslationBeginning> {
    this.#language = undefined
    this.#frameIds.clear()
    const start = await this.#beginIn(this.#view.targetId, language)
    if (start === 'refused') return { start, frameIds: [], hasPdf: false }
    this.#language = language
    const shown = await framesInSight(this.#view)
    const starts = [start, ...(await this.#beginInFrames(shown))]
    const order = ['begun', 'readable'] as const
    const whole = order.find((each) => starts.includes(each)) ?? start
    if (whole !== 'begun') this.#language = undefined
    return { start: whole, frameIds: [...this.#frameIds], hasPdf: shown.some((id) => this.#isPdf(id)) }
  }

  async #beginInFrames(shown?: readonly string[]): Promise<(TranslationStart | undefined)[]> {
    const language = this.#language
    if (language === undefined) return []
    const frameIds = shown ?? (await framesInSight(this.#view))
    if (this.#language !== language) return []
    const others = frameIds.filter((id) => !this.#frameIds.has(id) && !this.#isPdf(id))
    return Promise.all(
      others.map((id) => inTime(answersWithinMs, this.#beginIn(id, language)).catch(() => undefined)),
    )
  }

  #isPdf(frameId: string): boolean {
    return this.#view.frames.get(frameId)?.isPdf === true
  }

  async #beginIn(frameId: string, language: ReaderLanguage): Promise<TranslationStart> {
    const { targetId, worlds } = this.#view
    this.#frameIds.add(frameId)
    let start: TranslationStart | undefined
    try {
      await worlds.installOnce('translation', () => readPageScript('translation'), frameId)
      start = (await worlds.ask('beginTranslation', language, frameId)) as TranslationStart
      // Beyond the edge of the page's window, frames are told nothing of what comes into sight.
      if (start === 'begun' && frameId !== targetId) await worlds.ask('isTranslationWhole', null, frameId)
      return start
    } finally {
      if (start !== 'begun') this.#frameIds.delete(frameId)
    }
  }

  async isWhole(): Promise<boolean> {
    const answers = await this.#askAll('isTranslationWhole')
    return answers.every((answer) => answer !== false)
  }

  async showOriginal(): Promise<void> {
    this.#language = undefined
    await this.#askAll('showOriginal')
    this.#frameIds.clear()
  }

  #askAll(name: string): Promise<unknown[]> {
    const { worlds } = this.#view
    // A frame may go meanwhile, or hang.
    const ask = (id: string) => inTime(answersWithinMs, worlds.ask(name, null, id)).catch(() => undefined)
    return Promise.all([...this.#frameIds].map(ask))
  }

  #leave(frameId: string): void {
    if (frameId === this.#view.targetId) {
      this.#language = undefined
      this.#frameIds.clear()
    } else if (this.#frameIds.delete(frameId)) {
      // Nobody waits for what is no longer there.
      const name: keyof TranslationReports = 'translationProgress'
      const message = { frameId, isMainFrame: false, url: '', origin: 'null', name, value: 'whole' }
      this.#view.tell(pageViewEvents.pageMessage, { message })
    }
  }
}
