import type { CDPSession, Protocol } from 'puppeteer-core'
import type { PinchedSight } from '../../protocol/page_reports.ts'
import { pageViewEvents } from '../../protocol/page_views.ts'
import { pageWorldName } from '../../protocol/page_world.ts'
import {
  changedEffects,
  type EdgeInsets,
  type VexlanWebViewSettings,
  type WebViewSettingEffect,
  webViewSettings,
} from '../../protocol/web_view/web_view.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'
import { drawingScale, type PageSize, pageMetrics, pageScale } from './page_metrics.ts'
import { letPlayWait } from './patient_play.ts'
import { showSight } from './show_sight.ts'
import { type EngineIdentity, userAgentOverride, withUserAgent } from './user_agent.ts'

type Apply = (session: CDPSession, settings: VexlanWebViewSettings, size: PageSize) => Promise<unknown>

/** The engine asks for them; its published types don't know them. */
const otherCookieControls = { disableThirdPartyCookieMetadata: true, disableThirdPartyCookieHeuristics: true }

/** Settings that the engine itself has a switch for. The others are looked at where their question comes up. */
const switches: Partial<Record<WebViewSettingEffect, Apply>> = {
  scripts: (session, { javaScriptEnabled }) =>
    session.send('Emulation.setScriptExecutionDisabled', { value: javaScriptEnabled === false }),
  colorScheme: (session, { darkMode }) =>
    session.send('Emulation.setEmulatedMedia', {
      features:
        darkMode === undefined ? [] : [{ name: 'prefers-color-scheme', value: darkMode ? 'dark' : 'light' }],
    }),
  forcedDark: (session, { forceDarkAccess }) =>
    session.send('Emulation.setAutoDarkModeOverride', forceDarkAccess ? { enabled: true } : {}),
  background: (session, { transparentBackground }) =>
    session.send(
      'Emulation.setDefaultBackgroundColorOverride',
      transparentBackground ? { color: { r: 0, g: 0, b: 0, a: 0 } } : {},
    ),
  // Touch stays as this machine has it: a page that was told of touch would not listen to a mouse.
  metrics: (session, settings, size) => {
    const metrics = pageMetrics(settings, size)
    return metrics
      ? session.send('Emulation.setDeviceMetricsOverride', metrics)
      : session.send('Emulation.clearDeviceMetricsOverride')
  },
  autoplay: (session, { mediaPlaybackRequiresUserGesture }) =>
    letPlayWait(session, mediaPlaybackRequiresUserGesture === false),
  thirdPartyCookies: (session, settings) =>
    // Sent in one go: a frame that has just got its process starts with the next command but these.
    Promise.all([
      session.send('Network.enable', { maxTotalBufferSize: 0, maxResourceBufferSize: 0 }),
      session.send('Network.setCookieControls', {
        enableThirdPartyCookieRestriction: keepsCookiesAway(settings),
        ...otherCookieControls,
      }),
      ...(keepsCookiesAway(settings) ? [] : [session.send('Network.disable')]),
    ]),
}

function keepsCookiesAway({ thirdPartyCookiesEnabled }: VexlanWebViewSettings): boolean {
  return thirdPartyCookiesEnabled === false
}

/**
 * Whoever hands on the right to fill the screen, be it to nobody, has used their click. Else a page could fill the
 * screen, the clipboard or a file chooser with the one that only its media are meant to have.
 */
const useUpClick = `postMessage(null, { targetOrigin: 'https://nobody.invalid', delegate: 'fullscreen' })`

/** The engine takes the smallest that shows the whole width. */
const smallestScale = 0.1

/** What a page says about its width, and how large it is seen when nobody has pinched it. */
const wishesOfPage = `
  const lines = document.querySelectorAll('meta:is([name="viewport" i], [name="HandheldFriendly" i])')
  const wish = [...lines].at(-1)?.content ?? ''
  const firstScale = /initial-scale\\s*=\\s*([\\d.]+)/i.exec(wish)?.[1]
  const isForPhones = firstScale || /device-width|true/i.test(wish) || !document.contentType.includes('html')
  const ownWidth = /width\\s*=\\s*(\\d+)/i.exec(wish)?.[1] ?? (isForPhones ? undefined : 980)
  const wantedScale = () =>
    Number(firstScale ?? screen.width / Math.max(ownWidth ?? screen.width, document.documentElement.scrollWidth))
  const scaleOfWhole = () => visualViewport.scale * visualViewport.width / innerWidth`

const usualScale = `(() => {${wishesOfPage}
  return Math.max(wantedScale(), scaleOfWhole())
})()`

/**
 * Pages for phones have less width when they are enlarged. Those with a width of their own are given less of it, so that their
 * lines still fit: the engine goes by the last such line that has come into a page, also when it is gone. What needs the
 * whole width all the same grows too, and is pushed sideways.
 */
const scaleOfZoomedPage = (zoom: number, isComing: boolean) => `(() => {${wishesOfPage}
  if (ownWidth) {
    const { offsetLeft, offsetTop, width } = visualViewport
    const firstWord = scrollY > 0 ? document.caretRangeFromPoint(offsetLeft + width / 2, offsetTop + 1) : undefined
    const placeOfWord = () => firstWord?.getBoundingClientRect().top ?? 0
    const before = placeOfWord()
    const line = document.createElement('meta')
    line.name = 'viewport'
    line.content = wish + ',width=' + ownWidth / ${zoom}
    document.head.append(line)
    line.remove()
    // Else a reader would find another place of a long page.
    scrollBy({ top: placeOfWord() - before, behavior: 'instant' })
  }
  // The engine sees to the first one, and to that of a page to which somebody comes back.
  const isNew = performance.getEntriesByType('navigation')[0]?.type === 'navigate'
  if (${isComing} && (firstScale || !isNew)) return undefined
  return wantedScale() > 1.01 * scaleOfWhole() ? wantedScale() : ${smallestScale}
})()`

/** Where a phone is turned, the engine leaves pages at its usual limit, also those that it has shown smaller before. */
const scaleOfTurnedPage = `visualViewport.scale === 0.25 && innerWidth - visualViewport.width > 1
  ? ${smallestScale} : undefined`

const defaults = webViewSettings()
const unknownSize: PageSize = { width: 0, height: 0 }

export class ViewSettings {
  readonly #view: LiveView
  readonly #identity: EngineIdentity
  #current: VexlanWebViewSettings
  #shown: VexlanWebViewSettings
  /** Another page has been asked for. The one that is there keeps its own form until then, or for good. */
  isPageComing = false
  #size = unknownSize
  #isFillingScreen = false
  #drawingScale = 1
  #reshapesUnderWay = 0
  #usualScaleBefore: Promise<unknown> | undefined

  constructor(view: LiveView, identity: EngineIdentity, settings: VexlanWebViewSettings) {
    this.#view = view
    this.#identity = identity
    this.#current = settings
    this.#shown = settings
    view.onEachSession((session) => {
      // Also with the engine's own user agent: else a page view adds a brand by which sites could tell it apart.
      this.#apply(session, changedEffects(defaults, this.#shown).union(new Set(['userAgent'])))
      session.on('Page.domContentEventFired', () => {
        // Its frames may be in other processes, and have no size of their own.
        if (session !== view.session) return
        if (this.#isZoomed) this.#showZoomed(true).catch(ignoreIfGone)
        if (this.#drawingScale !== 1) this.#tellDrawingScale()
      })
      session.on('Page.frameNavigated', ({ frame }) => {
        if (frame.id !== view.targetId) return
        this.#isFillingScreen = false
        this.#letMediaStart().catch(ignoreIfGone)
        // A page from a service worker comes without an answer that anybody sees.
        this.enterPage()
      })
    })
  }

  get current(): VexlanWebViewSettings {
    return this.#current
  }

  get userAgent(): string {
    return this.#userAgentOf(this.#current).userAgent
  }

  /** Of what the page takes for a pixel, in the window's pixels. */
  get scale(): number {
    return pageScale(this.#shown, this.#knownSize)
  }

  /** Waits for nothing: while a navigation is being decided, the page answers no command. */
  change(settings: VexlanWebViewSettings): void {
    this.#current = settings
    const { userAgent, preferredContentMode, useWideViewPort } = this.isPageComing ? this.#shown : settings
    this.#show({ ...settings, userAgent, preferredContentMode, useWideViewPort })
  }

  enterPage(): void {
    this.isPageComing = false
    this.#show(this.#current)
  }

  resize(size: PageSize): void {
    const isTurned = size.width !== this.#size.width
    const change = () =>
      this.#changeSize(() => {
        this.#size = size
      })
    if (isTurned && this.#isZoomed) this.#reshape(change)
    else if (isTurned)
      change()
        .then(() => this.#scaleOnPhone(scaleOfTurnedPage))
        .catch(ignoreIfGone)
    else change()
  }

  /** On the whole screen, a page has the size that the engine gives it. */
  fillScreen(isFillingScreen: boolean): void {
    this.#changeSize(() => {
      this.#isFillingScreen = isFillingScreen
    })
  }

  get #knownSize(): PageSize {
    return this.#isFillingScreen ? unknownSize : this.#size
  }

  /** For what the engine opens beside the page: it knows nothing of that scale. */
  #tellDrawingScale(): void {
    this.#askPage('drawnScale', this.#drawingScale)
  }

  get #isZoomed(): boolean {
    return (this.#shown.pageZoom ?? 1) !== 1
  }

  async #changeSize(change: () => void): Promise<void> {
    const hadMetrics = pageMetrics(this.#shown, this.#knownSize) !== undefined
    change()
    // Where the page is drawn at its own size, the engine follows the element by itself.
    if (hadMetrics || pageMetrics(this.#shown, this.#knownSize))
      await this.#apply(this.#view.session, new Set(['metrics']))
  }

  coverEdges(insets: EdgeInsets): void {
    this.#view.session.send('Emulation.setSafeAreaInsetsOverride', { insets }).catch(ignoreIfGone)
  }

  /** The headers for a document request that was made with another user agent than is wanted now; else nothing. */
  correctHeaders(headers: Readonly<Record<string, string>>): Record<string, string> | undefined {
    const corrected = withUserAgent(headers, this.#userAgentOf(this.#current))
    const isSame = Object.keys(headers).every((name) => corrected[name] === headers[name])
    return isSame ? undefined : corrected
  }

  /** Ends the protocol's watch over the network, which every request feels, unless cookies need it. */
  restNetwork(session: CDPSession): void {
    if (!keepsCookiesAway(this.#current)) session.send('Network.disable').catch(ignoreIfGone)
  }

  get #isOnPhone(): boolean {
    return pageMetrics(this.#shown, this.#knownSize)?.mobile === true
  }

  #showZoomed(isComing = false): Promise<void> {
    return this.#scaleOnPhone(scaleOfZoomedPage(this.#shown.pageZoom ?? 1, isComing))
  }

  async #scaleOnPhone(expression: string): Promise<void> {
    if (!this.#isOnPhone) return
    const { session } = this.#view
    const { result } = await session.send('Runtime.evaluate', { expression })
    if (typeof result.value === 'number')
      await session.send('Emulation.setPageScaleFactor', { pageScaleFactor: result.value })
  }

  #show(settings: VexlanWebViewSettings): void {
    const changed = changedEffects(this.#shown, settings)
    const isZoomed = settings.pageZoom !== this.#shown.pageZoom
    this.#shown = settings
    const apply = () => Promise.all([...this.#view.sessions].map((session) => this.#apply(session, changed)))
    if (isZoomed) this.#reshape(apply)
    else apply()
  }

  /** Enlarges a page, or gives an enlarged one another width. */
  #reshape(apply: () => Promise<unknown>): void {
    // Asked before. A page that is still changing isn't seen as somebody has left it.
    const isLeftByPerson = this.#reshapesUnderWay++ === 0
    if (isLeftByPerson) this.#usualScaleBefore = this.#view.worlds.evaluate(usualScale).catch(() => null)
    const remembering = isLeftByPerson && this.#askPage('rememberPinched')
    Promise.all([remembering, apply()])
      .then(() => this.#showZoomed())
      .then(() => (this.#reshapesUnderWay === 1 ? this.#showPinched() : undefined))
      .catch(ignoreIfGone)
      .finally(() => this.#reshapesUnderWay--)
  }

  /** What somebody has enlarged with two fingers keeps its place, and its size beside the new one. */
  async #showPinched(): Promise<void> {
    // The engine does so itself with other pages.
    if (!this.#isOnPhone) return
    const [before, now] = await Promise.all([
      this.#usualScaleBefore,
      this.#view.worlds.evaluate(usualScale).catch(() => null),
    ])
    const growth = Number(now) / Number(before) || 1
    const sight = (await this.#askPage('pinchedBefore', growth)) as PinchedSight | null
    if (sight) await showSight(this.#view, sight, sight.scale)
  }

  /** A page that goes meanwhile has nothing to say any more. */
  #askPage(name: string, value: unknown = null): Promise<unknown> {
    return this.#view.worlds.ask(name, value).catch(() => null)
  }

  #apply(session: CDPSession, effects: ReadonlySet<WebViewSettingEffect>): Promise<unknown> {
    const applying = [...effects].map((effect) =>
      switches[effect]?.(session, this.#shown, this.#knownSize).catch(ignoreIfGone),
    )
    if (effects.has('metrics')) {
      const scale = drawingScale(this.#shown, this.#knownSize)
      this.#view.tell(pageViewEvents.scaled, { scale })
      if (scale !== this.#drawingScale) {
        this.#drawingScale = scale
        this.#tellDrawingScale()
      }
      this.#view.find.drawMarks()
    }
    if (effects.has('userAgent'))
      session.send('Emulation.setUserAgentOverride', this.#userAgentOf(this.#shown)).catch(ignoreIfGone)
    return Promise.all(applying)
  }

  #userAgentOf({ userAgent }: VexlanWebViewSettings): Protocol.Emulation.SetUserAgentOverrideRequest {
    return userAgentOverride(this.#identity, userAgent)
  }

  /**
   * The engine lets media start by itself only in a page that a person has touched, so each is touched for them. For the
   * rest of its life the engine does not tell that from the real thing: see `ViewFrames.isTouched`.
   */
  async #letMediaStart(): Promise<void> {
    if (this.#current.mediaPlaybackRequiresUserGesture !== false) return
    const { session, targetId: frameId } = this.#view
    const world = { frameId, worldName: pageWorldName }
    const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', world)
    await session.send('Runtime.evaluate', { expression: useUpClick, userGesture: true, contextId })
  }
}
