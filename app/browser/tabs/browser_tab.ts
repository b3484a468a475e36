import { type Atom, atom } from 'jotai'
import type { BrowserTab } from '../../../protocol/workspace/tabs.ts'
import { store } from '../../shell/store.ts'
import type { PagePlace } from '../../webview/page_layer.ts'
import { openWebView, type VexlanWebViewController } from '../../webview/page_view.ts'
import { resolvedWebViewSettings } from '../../webview/settings/web_view_settings.ts'
import { joinEvents, pageServiceEvents } from './page_services.ts'
import { type BrowserTabState, initialTabState, shownUrl } from './tab_state.ts'

/**
 * One open tab, from the moment the workspace lists it until it closes. It owns the tab's state, its live page, its
 * history and everything that must end with it:
 *
 * - Screens read `browserTabProvider(tabId)`; whoever has something to say about the tab calls `update`.
 * - `page` is the live page, or none while the tab sleeps. `openPage` gives it one that shows where the tab stands,
 *   `putToSleep` takes it away again. The tab, its place and its history stay.
 * - Features follow and answer pages through `addTabPageService`.
 * - Work for the tab stops with `lifetime`, work for its page with `pageLifetime`.
 */
export class BrowserTabRuntime {
  readonly id: string
  /** Private tabs leave no trace: nothing of them is logged either. */
  readonly isPrivate: boolean
  readonly stateProvider: Atom<BrowserTabState>
  readonly #state
  readonly #closing = new AbortController()
  #page: { readonly view: VexlanWebViewController; readonly closing: AbortController } | undefined
  #place: PagePlace | undefined

  constructor(record: BrowserTab, { windowId, isPrivate }: { windowId: string; isPrivate: boolean }) {
    this.id = record.id
    this.isPrivate = isPrivate
    this.#state = atom(initialTabState(record, windowId))
    this.stateProvider = this.#state
  }

  get state(): BrowserTabState {
    return store.get(this.#state)
  }

  update(changes: Partial<BrowserTabState>): void {
    store.set(this.#state, (state) => ({ ...state, ...changes }))
  }

  /** Ends when the tab closes. */
  get lifetime(): AbortSignal {
    return this.#closing.signal
  }

  get page(): VexlanWebViewController | undefined {
    return this.#page?.view
  }

  /** Ends when the page goes, be it that the tab sleeps or closes. Already ended without a page. */
  get pageLifetime(): AbortSignal {
    return this.#page?.closing.signal ?? AbortSignal.abort()
  }

  /** Wakes the tab: it has a live page afterwards. */
  openPage(): VexlanWebViewController {
    if (this.#page) return this.#page.view
    const view = openWebView({
      ...joinEvents([...pageServiceEvents(this)]),
      initialSettings: { ...resolvedWebViewSettings(), incognito: this.isPrivate },
      initialUrlRequest: { url: shownUrl(this.state) },
    })
    this.#page = { view, closing: new AbortController() }
    view.place(this.#place)
    this.update({ executionPhase: 'active' })
    return view
  }

  /** Gives the page's process back. Whoever wants something of the page to last has saved it before. */
  putToSleep(): void {
    this.#closePage()
    this.update({ executionPhase: 'sleeping', isLoading: false, progress: 0 })
  }

  /** Where the page stands in the window, whenever there is one. Without a place it is hidden. */
  place(place: PagePlace | undefined): void {
    this.#place = place
    this.#page?.view.place(place)
  }

  /** The workspace calls this when the tab has left it. To close a tab, use the workspace's command. */
  close(): void {
    if (this.lifetime.aborted) return
    this.#closePage()
    this.#closing.abort()
  }

  #closePage(): void {
    const page = this.#page
    this.#page = undefined
    page?.closing.abort()
    page?.view.close()
  }
}
