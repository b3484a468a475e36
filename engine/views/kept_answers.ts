import type { Protocol } from 'puppeteer-core'
import type { AskAnswers, KeptAnswer } from '../../protocol/kept_answers.ts'
import { longest } from '../../protocol/page_lengths.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'
import { ResponseHeaders } from './response_headers.ts'
import { namesOfSent } from './sent_names.ts'

type Paused = Protocol.Fetch.RequestPausedEvent
type Header = KeptAnswer['headers'][number]

interface ComingAnswer extends Omit<KeptAnswer, 'text'> {
  readonly text?: string
  readonly isSecret?: boolean
  /** Those of the fields that were sent. */
  readonly names?: readonly string[]
}

interface ShownAnswer {
  readonly content: Promise<KeptAnswer | undefined>
  /** The tab has had it already, and no server was asked. */
  readonly isKept: boolean
}

interface ShownStep {
  readonly url: string
  readonly place: number
  readonly isAnswer: boolean
}

/** True of that one connection, or meant for the browser and not for the page. */
const spentHeaders =
  /^(set-cookie2?|clear-site-data|content-(encoding|length)|transfer-encoding|connection|keep-alive)$/i

const untilParsed = `if (document.readyState === 'loading')
  await new Promise((resolve) => document.addEventListener('DOMContentLoaded', resolve, { once: true }))`

/**
 * Pages that have answered to forms. The engine forgets them with the view, and whoever asks the server once more gets
 * something else, or does again what the form has done. So the tab keeps them, and its next view has them from there.
 */
export class ViewKeptAnswers {
  readonly #view: LiveView
  readonly #tabId: string
  readonly #ask: AskAnswers
  /** A new one has no text yet. */
  #coming: ComingAnswer | undefined
  #shown: ShownAnswer | undefined
  /** Of a new window, the tab may know the first document before the engine tells of it here. */
  #early: ShownStep | undefined
  /** What the next request may be answered with. */
  #wanted: KeptAnswer | undefined
  /** By the entries of the engine's list, for which it would ask the server. */
  readonly #entries = new Map<number, KeptAnswer>()
  #isWatchAsked = false
  #isWatching = false

  constructor(view: LiveView, tabId: string, ask: AskAnswers) {
    this.#view = view
    this.#tabId = tabId
    this.#ask = ask
    view.session.on('Page.frameRequestedNavigation', ({ frameId, reason }) => {
      if (frameId === view.targetId && reason === 'formSubmissionPost') this.#watch()
    })
    view.session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== view.targetId) return
      const answer = this.#coming?.url === frame.url ? this.#coming : undefined
      const early = this.#early
      this.#coming = this.#wanted = this.#shown = this.#early = undefined
      if (!answer) return this.#rest()
      const { text } = answer
      const isKept = text !== undefined
      const content = isKept ? Promise.resolve({ ...answer, text }) : this.#read(answer, frame.loaderId)
      this.#shown = { content, isKept }
      if (early) this.keep(early).catch(ignoreIfGone)
    })
  }

  /** To be called before a page is loaded that stands there in the tab's history. */
  async want(place: number | undefined): Promise<void> {
    this.#wanted = undefined
    if (place === undefined) return
    this.#wanted = await this.#ask('read', { tabId: this.#tabId, place }).catch(() => undefined)
  }

  /** The same for an entry of the engine's list. */
  wantEntry(entryId: number): void {
    this.#wanted = this.#entries.get(entryId)
  }

  async noteEntry(entryId: number): Promise<void> {
    const answer = this.#shown?.isKept && (await this.#shown.content)
    if (answer) this.#entries.set(entryId, answer)
    else this.#entries.delete(entryId)
  }

  /** To be called for each request. Answers what it needs no server for. */
  async take({ request, frameId, redirectedRequestId }: Paused): Promise<KeptAnswer | undefined> {
    if (frameId !== this.#view.targetId) return undefined
    const { kind = '', reason } = this.#view.frames.get(frameId) ?? {}
    // A page that fetches itself anew waits for news.
    const isReload = kind.startsWith('reload') && !reason && this.#shown?.isKept
    const answer = isReload ? await this.#shown?.content : this.#wanted
    this.#wanted = undefined
    const isMeant = answer?.url === request.url && request.method === 'GET' && !redirectedRequestId
    this.#coming = isMeant ? answer : undefined
    return isMeant ? answer : undefined
  }

  /** The engine holds the text of an answer only for whoever has asked for it before the form went out. */
  #watch(): void {
    const bytes = longest.keptAnswer * 4
    const sizes = { maxTotalBufferSize: bytes, maxResourceBufferSize: bytes }
    this.#isWatchAsked = true
    this.#isWatching = false
    this.#view.session.send('Network.enable', sizes).then(() => {
      this.#isWatching = this.#isWatchAsked
    }, ignoreIfGone)
  }

  /** The engine has heard too late that somebody wants the text of what comes. One without an end is never held. */
  lacksText({ length }: ResponseHeaders): boolean {
    return (
      !!this.#coming &&
      !this.#coming.isSecret &&
      !this.#isWatching &&
      length >= 0 &&
      length <= longest.keptAnswer
    )
  }

  /** An answer has come, and none of it is shown yet. */
  note({ request, frameId, responseStatusCode: status = 0, responseHeaders = [] }: Paused): void {
    if (frameId !== this.#view.targetId || request.method === 'GET') return
    const headers = responseHeaders.filter(({ name }) => !spentHeaders.test(name))
    const isSecret = responseHeaders.some(forbidsKeeping)
    this.#coming = { url: request.url, status, headers, isSecret, names: namesOfSent(request) }
  }

  /** The page has its step in the tab's history. */
  async keep(step: ShownStep): Promise<void> {
    const { url, place, isAnswer } = step
    const shown = this.#shown
    this.#early = shown ? undefined : step
    // Another page with the same address may have come since.
    if (isAnswer !== (shown !== undefined)) return
    const answer = await shown?.content
    if (shown !== this.#shown) return
    const isThere = answer?.url === url.replace(/#.*/s, '')
    await this.#ask('store', { tabId: this.#tabId, place, answer: isThere ? answer : undefined })
  }

  async #read(
    { isSecret, names, ...answer }: ComingAnswer,
    requestId: string,
  ): Promise<KeptAnswer | undefined> {
    const { worlds } = this.#view
    if (isSecret) this.#rest()
    // Of the first document of a new window, the engine may tell too little.
    if ((await worlds.callAsyncJavaScript(untilParsed, {})).error !== undefined) return undefined
    // Whether the page itself can be kept or not, what the person has entered must last.
    const holdsSecrets = await worlds.ask('noteSentHere', names).catch(() => false)
    if (holdsSecrets) this.#rest()
    return isSecret || holdsSecrets ? undefined : this.#readText(answer, requestId).catch(() => undefined)
  }

  async #readText(answer: Omit<KeptAnswer, 'text'>, requestId: string): Promise<KeptAnswer | undefined> {
    const { worlds } = this.#view
    const charset = String(await worlds.evaluate('document.characterSet'))
    const sent = await this.#textOf(requestId, charset).catch(() => undefined)
    this.#rest()
    const text = sent ?? (await worlds.ask('standingPage', null))
    if (typeof text !== 'string' || text === '' || text.length > longest.keptAnswer) return undefined
    const headers = answer.headers.filter(({ name }) => name.toLowerCase() !== 'content-type')
    const type = new ResponseHeaders(answer.headers).mimeType ?? 'text/html'
    // The page's own forms are sent in its letters.
    return {
      ...answer,
      headers: [...headers, { name: 'Content-Type', value: `${type}; charset=${charset}` }],
      text,
    }
  }

  async #textOf(requestId: string, charset: string): Promise<string | undefined> {
    const { frames, session, targetId } = this.#view
    const held = frames.get(targetId)?.shown?.content
    if (held) return new TextDecoder(charset, { fatal: true }).decode(held)
    const { body, base64Encoded } = await session.send('Network.getResponseBody', { requestId })
    return base64Encoded ? undefined : body
  }

  #rest(): undefined {
    if (this.#isWatchAsked) this.#view.settings.restNetwork(this.#view.session)
    this.#isWatchAsked = this.#isWatching = false
  }
}

function forbidsKeeping({ name, value }: Header): boolean {
  return name.toLowerCase() === 'cache-control' && /\bno-store\b/i.test(value)
}
