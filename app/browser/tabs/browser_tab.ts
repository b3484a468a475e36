import { type Atom, atom } from 'jotai'
import type { BrowserTab } from '../../../protocol/workspace/tabs.ts'
import { store } from '../../platform/store.ts'
import {
  configureUserScriptRuntime,
  detachUserScriptRuntime,
  pageScriptEvents,
} from '../../userscripts/runtime/configure_page.ts'
import { installedSnapshot } from '../../userscripts/runtime/injection_snapshot.ts'
import type { PagePlace } from '../../webview/page_layer.ts'
import { openWebView, type VexlanWebViewController } from '../../webview/page_view.ts'
import { enterPrivateSession } from '../../webview/partitions.ts'
import { resolvedWebViewSettings } from '../../webview/settings/web_view_settings.ts'
import type { WebViewEvents } from '../../webview/web_view_events.ts'
import { joinEvents } from './join_events.ts'
import { currentUrl } from './navigation_history.ts'
import { pageServiceEvents, pluginEventListener, tabPageScripts } from './page_services.ts'
import { isSameHistory } from './stored_history.ts'
import { TabNavigation } from './tab_navigation.ts'
import { type BrowserTabState, initialTabState, pageOf, recordOf } from './tab_state.ts'

interface LivePage {
  readonly view: VexlanWebViewController
  readonly closing: AbortController
  shownAt?: PagePlace | undefined
}

let keepsItsPage = (_tabId: string): boolean => false

/** For tabs whose pages somebody else takes where the core says. */
export function letTabsKeepTheirPages(areKept: typeof keepsItsPage): void {
  keepsItsPage = areKept
}

/**
 * One open tab, from the moment the workspace lists it until it closes. It owns the tab's state, its live page, its
 * history and everything that must end with it:
 *
 * - Screens read `browserTabProvider(tabId)`; whoever has something to say about the tab calls `update`.
 * - `page` is the live page, or none while the tab sleeps. `openPage` gives it one that shows where the tab stands,
 *   `putToSleep` takes it away again. The tab, its place and its history stay.
 * - `navigation` takes the tab elsewhere, with or without a live page.
 * - Features follow pages through `addTabPageService` and answer them through `tabPageAnswers`.
 * - Work for the tab stops with `lifetime`, work for its page with `pageLifetime`.
 */
export class BrowserTabRuntime {
  readonly id: string
  /** Private tabs leave no trace: nothing of them is logged either. */
  readonly isPrivate: boolean
  readonly stateProvider: Atom<BrowserTabState>
  readonly navigation: TabNavigation
  readonly #state
  readonly #closing = new AbortController()
  #page: LivePage | undefined
  #place: PagePlace | undefined
  #unseenPlace: PagePlace | undefined

  constructor(record: BrowserTab, { windowId, isPrivate }: { windowId: string; isPrivate: boolean }) {
    this.id = record.id
    this.isPrivate = isPrivate
    this.#state = atom(initialTabState(record, windowId))
    this.stateProvider = this.#state
    this.navigation = new TabNavigation(this)
    if (isPrivate) this.lifetime.addEventListener('abort', enterPrivateSession().leave)
  }

  get state(): BrowserTabState {
    return store.get(this.#state)
  }

  update(changes: Partial<BrowserTabState>): void {
    const { state } = this
    const isChanged = Object.entries(changes).some(
      ([key, value]) => state[key as keyof BrowserTabState] !== value,
    )
    if (!isChanged) return
    store.set(this.#state, { ...state, ...changes })
    this.#showPage()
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

  /** Where the page is seen now; nowhere while it is hidden or another page of ours covers it. */
  get shownAt(): PagePlace | undefined {
    return this.#page?.shownAt
  }

  get isPageShown(): boolean {
    return this.shownAt !== undefined
  }

  /** Wakes the tab: it has a live page afterwards, which shows where the tab stands. */
  openPage(): VexlanWebViewController {
    if (this.#page) return this.#page.view
    const page = this.ensurePage()
    this.navigation.openCurrentEntry()
    return page
  }

  /** Shows a window that a page has opened. */
  openWindowOfPage(windowId: number, url: string): void {
    this.navigation.expectOpenedWindow(url)
    this.#createPage({ windowId })
  }

  /** For whoever loads something at once; all others want `openPage`. */
  ensurePage(firstUrl = currentUrl(this.state.history)): VexlanWebViewController {
    return (this.#page ?? this.#createPage({ firstUrl })).view
  }

  /** Gives the page's process back. Whoever wants something of the page to last has saved it before. */
  putToSleep(): void {
    this.#closePage()
    this.update({ executionPhase: 'sleeping', isAudible: false })
  }

  /** Where the page stands in the window, whenever there is one. Without a place it is hidden. */
  place(place: PagePlace | undefined): void {
    this.#place = place
    this.#showPage()
  }

  /** How large the page is while nobody sees it, for somebody who works with it or takes its picture. */
  drawUnseen(size: Pick<PagePlace, 'width' | 'height'> | undefined, { isPictured = false } = {}): void {
    this.#unseenPlace = size && unseenPlace(size, isPictured)
    if (!this.isPageShown) this.page?.place(this.#unseenPlace)
  }

  /**
   * The core tells the tab's record anew. `history` is the one from before it was asked: a tab that has gone on
   * since knows better.
   */
  takeRecord(record: BrowserTab, windowId: string, history: BrowserTabState['history'] | undefined): void {
    const known = this.state.history
    const told = recordOf(record)
    const isOutdated = history !== known || this.navigation.stored.hasPendingWrites
    if (!isOutdated && !isSameHistory(known, told.history)) {
      // Another device has taken the tab elsewhere.
      if (!keepsItsPage(this.id)) this.putToSleep()
      this.update(told)
    }
    this.update({ windowId })
  }

  /** The workspace calls this when the tab has left it. To close a tab, use the workspace's command. */
  end(): void {
    if (this.lifetime.aborted) return
    this.#closing.abort()
    this.#closePage()
  }

  #createPage({ windowId, firstUrl }: { windowId?: number; firstUrl?: string | undefined }): LivePage {
    const events = joinEvents([this.navigation.events, pageScriptEvents, ...pageServiceEvents(this)])
    const view = openWebView({
      ...this.#followRefusals(events),
      ...(windowId !== undefined && { windowId }),
      runsInstalledScripts: true,
      tabId: this.id,
      firstUrl,
      isFollowing: windowId === undefined && this.navigation.followsExtension,
      initialSettings: { ...resolvedWebViewSettings(), incognito: this.isPrivate },
      initialUserScripts: [
        ...installedSnapshot().scripts,
        ...tabPageScripts({ isOpened: windowId !== undefined }),
      ],
    })
    configureUserScriptRuntime(view, pluginEventListener(this))
    this.#page = { view, closing: new AbortController() }
    this.update({ executionPhase: 'hidden' })
    this.#showPage()
    if (this.#unseenPlace && !this.isPageShown) view.place(this.#unseenPlace)
    else if (!this.isPageShown) view.layOutUnseen()
    return this.#page
  }

  #followRefusals({ shouldOverrideUrlLoading, ...events }: Partial<WebViewEvents>): Partial<WebViewEvents> {
    return {
      ...events,
      shouldOverrideUrlLoading: async (page, action) => {
        const policy = await shouldOverrideUrlLoading?.(page, action)
        if (action.isForMainFrame && policy === 'CANCEL') this.navigation.onRefused()
        return policy
      },
    }
  }

  #closePage(): void {
    const page = this.#page
    if (!page) return
    this.#page = undefined
    page.closing.abort()
    detachUserScriptRuntime(page.view)
    page.view.close()
    this.navigation.forgetPage()
  }

  /** One of our own pages may stand in the live one's place, or the reason why there is none to see. */
  #showPage(): void {
    const area = pageOf(this.state) === 'webView' ? this.#place : undefined
    this.#page?.view.placeCover(area)
    const place = this.state.error === undefined ? area : undefined
    if (!this.#page || place === this.#page.shownAt) return
    this.#page.shownAt = place
    // Said first: a page that is hidden gives no picture.
    this.update({ executionPhase: place ? 'active' : 'hidden' })
    this.#page?.view.place(place ?? this.#unseenPlace)
  }
}

const speck = 2

/**
 * The engine all but stops a page that is wholly covered, off the screen or transparent. So it is drawn above all others,
 * as a speck that nobody can see. Its picture would be blurred: for that it is drawn whole, and fainter still.
 */
function unseenPlace(size: Pick<PagePlace, 'width' | 'height'>, isPictured: boolean): PagePlace {
  const { width, height } = size
  const frame = { left: 0, top: 0, ...(isPictured ? { width, height } : { width: speck, height: speck }) }
  const opacity = isPictured ? 0.003 : 0.01
  return { left: 0, top: 0, width, height, frame, order: 1000, opacity, isUnseen: true }
}
