import { pageViewCommands } from '../../protocol/page_views.ts'
import { callHost } from '../platform/host_channels.ts'
import type { PageEvents } from './page_events.ts'
import type { VexlanWebViewController } from './page_view.ts'

const askingMs = 500
/** Some pages do compute for a while, and the one that is busy may be another one in the same process. */
const hangingMs = 4000
const untilHidden = `if (document.visibilityState === 'visible')
  await new Promise((resolve) => addEventListener('visibilitychange', resolve, { once: true }))`

/** A closed page stays, unseen, until it has given and stored what it still has to. */
export class PageClosing {
  readonly #view: VexlanWebViewController
  readonly #events: PageEvents
  readonly #offeredFiles = new Set<Promise<unknown>>()

  constructor(view: VexlanWebViewController, events: PageEvents) {
    this.#view = view
    this.#events = events
  }

  /** What the page gives goes with it, so it stays until somebody has said whether they want that. */
  keepForFile(offer: Promise<unknown>): void {
    this.#offeredFiles.add(offer)
    const forget = () => this.#offeredFiles.delete(offer)
    offer.then(forget, forget)
  }

  /** Calls `remove` when nothing holds the page any more; at once, where nothing does. */
  end(remove: () => void): void {
    const removeHidden = () => {
      if (this.#events.hasLastWords) void this.#hide().finally(remove)
      else remove()
    }
    if (this.#events.dialogs.hasAsked) this.#endScript(askingMs).then(removeHidden, removeHidden)
    else if (this.#offeredFiles.size > 0) {
      this.#view.place(undefined)
      void Promise.allSettled(this.#offeredFiles).then(removeHidden)
    } else if (this.#events.hangWatch.mayHang) this.#endScript(hangingMs).then(removeHidden, removeHidden)
    else removeHidden()
  }

  /** What a script stores when its page is hidden takes a moment. */
  async #hide(): Promise<void> {
    this.#view.place(undefined)
    const hidden = callHost(pageViewCommands.callAsyncJavaScript, {
      viewId: this.#view.id,
      functionBody: untilHidden,
      arguments: {},
    }).catch(() => {})
    await Promise.race([hidden, new Promise((resolve) => setTimeout(resolve, hangingMs))])
  }

  /** A page that hangs, or asks on and on, would do so as long as its process lives, which may be that of other tabs. */
  async #endScript(patienceMs: number): Promise<void> {
    this.#view.place(undefined)
    this.#events.dialogs.dismiss()
    await callHost(pageViewCommands.endBusyScript, {
      viewId: this.#view.id,
      patienceMs,
      sparesOthers: false,
    })
  }
}
