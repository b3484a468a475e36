import type { CDPSession, Browser as Chromium, Protocol } from 'puppeteer-core'
import type { Channels } from '../host/channels.ts'
import { pageViewCommands, pageViewEvents } from '../protocol/page_views.ts'
import type { URLRequest, VexlanWebViewSettings } from '../protocol/web_view/web_view.ts'
import { LiveView } from './views/live_view.ts'
import { isLoadable } from './views/loadable_address.ts'

interface PageEngineOptions {
  readonly chromium: Chromium
  readonly channels: Channels
}

/** A view whose element is there, or will be in a moment, and whose target isn't known yet. */
interface AnnouncedView {
  readonly id: number
  readonly settings: VexlanWebViewSettings
}

/** Knows the engine's target behind every page element of the window, and does there what the element can't. */
export class PageEngine {
  readonly #engine: CDPSession
  readonly #channels: Channels
  readonly #announced = new Map<string, AnnouncedView>()
  readonly #views = new Map<number, LiveView>()
  readonly #viewsByTarget = new Map<string, LiveView>()

  private constructor(engine: CDPSession, channels: Channels) {
    this.#engine = engine
    this.#channels = channels
  }

  static async start({ chromium, channels }: PageEngineOptions): Promise<PageEngine> {
    const session = await chromium.target().createCDPSession()
    const engine = new PageEngine(session, channels)
    engine.#serveWindow()
    await engine.#watchTargets()
    return engine
  }

  #serveWindow(): void {
    this.#channels.serve(pageViewCommands.open, ({ viewId, settings }) => {
      // The name ends in a domain that never exists, and no page can guess the rest.
      const address = `https://view-${crypto.randomUUID()}.invalid/`
      this.#announced.set(address, { id: viewId, settings })
      return address
    })
    this.#channels.serve(pageViewCommands.close, ({ viewId }) => this.#forget(viewId))
    this.#channels.serve(pageViewCommands.readHistory, ({ viewId }) => this.#view(viewId).history.read())
    this.#channels.serve(pageViewCommands.readTitle, ({ viewId }) => this.#view(viewId).history.readTitle())
    this.#channels.serve(pageViewCommands.load, ({ viewId, request }) =>
      this.#load(this.#view(viewId), request),
    )
  }

  async #watchTargets(): Promise<void> {
    this.#engine.on('Fetch.requestPaused', (request) => void this.#onDocumentRequest(request))
    this.#engine.on('Target.targetDestroyed', ({ targetId }) => {
      const view = this.#viewsByTarget.get(targetId)
      if (view) this.#forget(view.id)
    })
    await this.#engine.send('Target.setDiscoverTargets', { discover: true })
    await this.#engine.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] })
  }

  async #onDocumentRequest({
    requestId,
    request,
    frameId,
  }: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const announced = this.#announced.get(request.url)
    if (!announced) return void this.#engine.send('Fetch.continueRequest', { requestId }).catch(() => {})
    this.#announced.delete(request.url)
    // Refused, the request leaves no trace in the view's history.
    await this.#engine.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    await this.#open(announced, frameId)
  }

  async #open({ id, settings }: AnnouncedView, targetId: string): Promise<void> {
    const session = await this.#engine.connection()?.createSession({ targetId } as Protocol.Target.TargetInfo)
    if (!session) return
    const view = new LiveView({
      id,
      targetId,
      session,
      settings,
      tell: (event, argument) => this.#channels.call(event, argument),
    })
    this.#views.set(id, view)
    this.#viewsByTarget.set(targetId, view)
    await session.send('Page.enable')
    view.tell(pageViewEvents.opened, {})
  }

  #view(id: number): LiveView {
    const view = this.#views.get(id)
    if (!view) throw new Error(`there is no page view ${id}`)
    return view
  }

  #forget(id: number): void {
    const view = this.#views.get(id)
    if (!view) return
    this.#views.delete(id)
    this.#viewsByTarget.delete(view.targetId)
  }

  #load(view: LiveView, { url = '' }: URLRequest): void {
    if (!isLoadable(url, view.address)) throw new Error(`refused to load an address of this kind: ${url}`)
    // The answer comes only when the page is there.
    void view.session.send('Page.navigate', { url, transitionType: 'typed' }).catch(view.ignoreIfClosed)
  }
}
