import type { Protocol } from 'puppeteer-core'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

type Command = () => Promise<unknown>

/** Time enough for a navigation that goes on by itself. */
const patienceMs = 300

/**
 * What the browser itself begins in the main frame. When another document takes the page's place at that moment, the
 * engine waits for ever for the old one to agree to go. Such a navigation is begun again.
 */
export class ViewNavigations {
  readonly #view: LiveView
  /** Begins the navigation that the engine tells of next; one that the window's element has begun has none. */
  #command: Command | undefined
  /** Begun, and no document asked for yet. */
  #waiting: { readonly loaderId: string; readonly beginAgain: Command } | undefined

  constructor(view: LiveView) {
    this.#view = view
    const { session, targetId } = view
    let isByPage = false
    session.on('Page.frameRequestedNavigation', ({ frameId }) => {
      if (frameId === targetId) isByPage = true
    })
    session.on('Page.frameStartedNavigating', ({ frameId, loaderId, navigationType }) => {
      if (frameId !== targetId) return
      this.#waiting = undefined
      if (!isByPage) {
        const beginAgain = this.#command ?? (() => this.#reload())
        this.#command = undefined
        if (!/sameDocument/i.test(navigationType)) this.#waiting = { loaderId, beginAgain }
      }
      isByPage = false
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      const waiting = this.#waiting
      if (frame.id !== targetId || !waiting) return
      if (frame.loaderId === waiting.loaderId) this.#waiting = undefined
      else {
        setTimeout(() => {
          if (this.#waiting === waiting) this.#beginAgain(waiting.beginAgain).catch(ignoreIfGone)
        }, patienceMs)
      }
    })
  }

  begin(command: Command): Promise<unknown> {
    this.#waiting = undefined
    this.#command = command
    return command()
  }

  /** A document that is asked for waits for nothing else. */
  notePaused({ frameId, responseStatusCode, responseErrorReason }: Protocol.Fetch.RequestPausedEvent): void {
    const isAnswer = responseStatusCode !== undefined || responseErrorReason !== undefined
    if (frameId === this.#view.targetId && !isAnswer) this.#waiting = undefined
  }

  async #beginAgain(command: Command): Promise<void> {
    // The engine drops what it takes for the same navigation.
    await this.#view.session.send('Page.stopLoading')
    await this.begin(command)
  }

  async #reload(): Promise<void> {
    const { session } = this.#view
    const { entries, currentIndex } = await session.send('Page.getNavigationHistory')
    const entryId = entries[currentIndex]?.id
    if (entryId !== undefined) await session.send('Page.navigateToHistoryEntry', { entryId })
  }
}
