import { stat } from 'node:fs/promises'
import type { CDPSession, Browser as Chromium, Connection, Page, Protocol } from 'puppeteer-core'
import type { Channels } from '../host/channels.ts'
import type { EngineLog } from '../host/engine_log.ts'
import type { ProxyLogins } from '../host/proxy_logins.ts'
import type { EngineDownload } from '../protocol/engine_downloads.ts'
import { extensionRuntime } from '../protocol/extension_runtime.ts'
import type { AskAnswers } from '../protocol/kept_answers.ts'
import { openingName } from '../protocol/opening_address.ts'
import { cutReport } from '../protocol/page_lengths.ts'
import type { PageReports } from '../protocol/page_reports.ts'
import {
  type PageMessage,
  pageViewCommands,
  pageViewEvents,
  pageViewQuestions,
} from '../protocol/page_views.ts'
import type { PageScript } from '../protocol/page_world.ts'
import type { AskSessions } from '../protocol/session_storage.ts'
import type { AskUserScripts } from '../protocol/user_script_runs.ts'
import type { UserScriptEvent } from '../protocol/user_script_world.ts'
import type { UserScript, VexlanWebViewSettings } from '../protocol/web_view/web_view.ts'
import type { DocumentWatch } from './document_watch.ts'
import type { ExtensionRuntime } from './extension_runtime/extension_runtime.ts'
import { showPageInTab } from './extension_runtime/pages_in_tabs.ts'
import { ViewContentScripts } from './extension_runtime/view_content_scripts.ts'
import { refuseIconsOfEngine } from './icon_requests.ts'
import { messageTakers } from './page_messages.ts'
import { letExtensionsThroughProxy } from './proxy_access.ts'
import { UserScripts } from './userscripts/user_scripts.ts'
import { ViewUserScripts } from './userscripts/view_user_scripts.ts'
import { AgentPages } from './views/agent/agent_pages.ts'
import { serveBusyScripts } from './views/busy_scripts.ts'
import { ChosenFiles } from './views/chosen_files.ts'
import { serveViewCookies } from './views/cookies.ts'
import { DocumentRequests } from './views/document_requests.ts'
import { serveDocumentTexts } from './views/document_texts.ts'
import { PageDownloads } from './views/downloads.ts'
import { serveEngineCache } from './views/engine_cache.ts'
import { ignoreIfGone } from './views/ignore_if_gone.ts'
import { ViewKeptAnswers } from './views/kept_answers.ts'
import { ViewKeptSession } from './views/kept_session.ts'
import { LiveView, type ViewWindow } from './views/live_view.ts'
import { NewWindows } from './views/new_windows.ts'
import { servePageTranslation } from './views/page_translation.ts'
import { letPagesAsk } from './views/permissions.ts'
import { serveViewPictures } from './views/pictures.ts'
import { closePrintQuestion, findPrintQuestion } from './views/printing.ts'
import { Questions } from './views/questions.ts'
import { CookieWatch, keepSessionCookies } from './views/session_cookies.ts'
import { takeShownFile } from './views/shown_file.ts'
import { type EngineIdentity, readEngineIdentity } from './views/user_agent.ts'
import { serveViewCommands } from './views/view_commands.ts'

const cookieWatchMs = 20_000

interface PageEngineOptions {
  readonly chromium: Chromium
  readonly documents: Promise<DocumentWatch>
  readonly window: Page
  readonly channels: Channels
  /** They run in every page before its own scripts, in a world that it can't see. */
  readonly pageScripts: readonly PageScript[]
  /** For files of pages, until they are whole. */
  readonly partFolder: string
  /** The engine's own part of the profile. */
  readonly engineFolder: string
  readonly chosenFilesKey: string
  readonly proxyLogins: ProxyLogins
  readonly log: EngineLog
  readonly tellCoreOfDownload: (news: EngineDownload) => void
  /** Answers where the window can read it, once. */
  readonly offerPicture: (picture: Uint8Array) => string
  /** Answers where the window can read it in pieces. */
  readonly offerFile: (file: string) => string
  readonly handPictureToCore: (name: string, picture: Uint8Array) => void
  readonly askUserScripts: AskUserScripts
  readonly askSessions: AskSessions
  readonly askAnswers: AskAnswers
  readonly extensions: ExtensionRuntime
  readonly appVersion: string
}

/** A view whose element is there, or will be in a moment, and whose target isn't known yet. */
interface AnnouncedView {
  readonly viewId: number
  readonly settings: VexlanWebViewSettings
  readonly userScripts: readonly UserScript[]
  readonly runsInstalledScripts: boolean
  readonly tabId?: string | undefined
  /** One that a page has opened has nothing behind it. */
  readonly isFollowing?: boolean
}

/** We attach to it ahead: once it is announced, a page waits for each step. */
interface EarlyView {
  readonly paused: Protocol.Fetch.RequestPausedEvent
  readonly attaching: Promise<CDPSession>
}

interface HowToOpen {
  readonly openerAddress?: string
  readonly attaching?: Promise<CDPSession>
}

/** Knows the engine's target behind every page element of the window, and does there what the element can't. */
export class PageEngine {
  readonly #engine: CDPSession
  readonly #identity: EngineIdentity
  readonly #options: PageEngineOptions
  readonly #window: ViewWindow
  readonly #questions: Questions
  readonly #announced = new Map<string, AnnouncedView>()
  /** Elements that nobody has announced yet. */
  readonly #early = new Map<string, EarlyView>()
  /** Until the first request may go. */
  readonly #opening = new Map<number, PromiseWithResolvers<void>>()
  readonly #views = new Map<number, LiveView>()
  readonly #viewsByTarget = new Map<string, LiveView>()
  readonly #documentRequests: DocumentRequests
  readonly #newWindows = new NewWindows()
  readonly #downloads: PageDownloads
  readonly #userScripts: UserScripts
  readonly #agentPages: AgentPages
  readonly #cookies: CookieWatch
  readonly #takers: ReturnType<typeof messageTakers>

  private constructor(engine: CDPSession, identity: EngineIdentity, options: PageEngineOptions) {
    this.#engine = engine
    this.#identity = identity
    this.#options = options
    this.#questions = new Questions(options.channels)
    this.#documentRequests = new DocumentRequests(engine, options.proxyLogins, options.extensions)
    this.#userScripts = new UserScripts(options.askUserScripts, options.appVersion)
    this.#agentPages = new AgentPages((viewId) => this.#view(viewId))
    this.#cookies = new CookieWatch(options.engineFolder, () => {
      const ordinary = this.#views.values().find(({ settings }) => !settings.current.incognito)
      ordinary?.tell(pageViewEvents.cookiesDue, {})
    })
    this.#takers = messageTakers({
      agentPages: this.#agentPages,
      chosenFiles: new ChosenFiles(options.chosenFilesKey),
      cookies: this.#cookies,
      newWindows: this.#newWindows,
      ordinarySessions: () => this.#ordinarySessions(),
    })
    this.#downloads = new PageDownloads({
      engine,
      folder: options.partFolder,
      viewOfFrame: (frameId) => this.#viewOfFrame(frameId),
      extensionOfFrame: async (frameId) => {
        // A document that lies in another process than the one around it is a target by the number of its frame.
        const { targetInfo } = await engine.send('Target.getTargetInfo', { targetId: frameId })
        const { protocol, host } = URL.parse(targetInfo.url) ?? {}
        return protocol === 'chrome-extension:' ? host : undefined
      },
      offerOfExtension: (offered) => options.channels.call(extensionRuntime.onFile, offered),
      tellCore: options.tellCoreOfDownload,
      tellWindow: (progress) => options.channels.call(pageViewEvents.keptFileProgressed, progress),
    })
    this.#window = {
      tell: (event, argument) => options.channels.call(event, argument),
      ask: (question, viewId, value) => this.#questions.ask(question, viewId, value),
    }
  }

  static async start(options: PageEngineOptions): Promise<PageEngine> {
    const { chromium, window } = options
    const documents = await options.documents
    const session = documents.engine
    const engine = new PageEngine(session, await readEngineIdentity(chromium, window), options)
    engine.#serveWindow()
    await Promise.all([letPagesAsk(session, window.url()), refuseIconsOfEngine(chromium)])
    await engine.#watchTargets(documents)
    await engine.#downloads.start()
    letExtensionsThroughProxy(chromium, window, options.proxyLogins)
    const cookieWatch = setInterval(() => {
      engine.#cookies.look(engine.#ordinarySessions()).catch(ignoreIfGone)
    }, cookieWatchMs).unref()
    chromium.once('disconnected', () => {
      clearInterval(cookieWatch)
      engine.#downloads.end()
    })
    return engine
  }

  /** Nobody wants what the engine is saving there. */
  stopSaving(file: string): void {
    this.#downloads.stop(file)
  }

  /** For the next start, before the browser ends. */
  keepSessionCookies(): Promise<unknown> {
    return keepSessionCookies(this.#ordinarySessions())
  }

  /** What pages have kept for their tabs since anybody has looked. A frozen one has said all. */
  async storeKeptSessions(): Promise<void> {
    const awake = this.#views.values().filter(({ keptSession, isFrozen }) => keptSession && !isFrozen)
    await Promise.allSettled(awake.map(({ worlds }) => worlds.ask('lookAtSession', null)))
  }

  #ordinarySessions(): CDPSession[] {
    const ordinary = this.#views.values().filter(({ settings }) => !settings.current.incognito)
    return [...ordinary.map(({ session }) => session)]
  }

  #serveWindow(): void {
    const { channels } = this.#options
    channels.serve(pageViewCommands.describeNewWindow, ({ viewId, newWindow }) =>
      this.#newWindows.describe(this.#view(viewId), newWindow, this.#announced.size > 0),
    )
    channels.serve(pageViewCommands.open, ({ address, ...view }) => {
      const name = openingName(address) as string
      this.#announced.set(name, view)
      this.#opening.set(view.viewId, Promise.withResolvers())
      const early = this.#early.get(name)
      if (early) this.#onOpeningRequest(early.paused, name, early.attaching).catch(ignoreIfGone)
    })
    channels.serve(pageViewCommands.openNewWindow, async ({ windowId, ...view }) => {
      const isReachable = this.#newWindows.isReachable(windowId)
      const { targetId, opener, openerAddress } = this.#newWindows.take(windowId)
      const opened = await this.#open(view, targetId, { openerAddress })
      if (isReachable) {
        opened.relatives.add(opener)
        opener.relatives.add(opened)
      }
      opened.firstDocument.await({ isReachable, charset: opener.worlds.evaluate('document.characterSet') })
    })
    channels.serve(pageViewCommands.release, ({ viewId }) => {
      const { targetId } = this.#view(viewId)
      for (const paused of this.#newWindows.heldRequests(targetId))
        this.#onDocumentRequest(paused).catch(ignoreIfGone)
    })
    channels.serve(pageViewCommands.close, ({ viewId }) => this.#forget(viewId))
    channels.serve(pageViewCommands.describeFile, ({ viewId, url }) =>
      this.#downloads.describe(this.#view(viewId), url),
    )
    channels.serve(pageViewCommands.takeFile, ({ viewId, url }) =>
      this.#downloads.take(this.#view(viewId), url),
    )
    channels.serve(pageViewCommands.takeShownFile, ({ viewId }) => {
      const view = this.#view(viewId)
      return takeShownFile(view, (bytes) => this.#downloads.keepCopy(view, bytes))
    })
    channels.serve(pageViewCommands.keepFile, (file) => this.#downloads.keep(file))
    channels.serve(pageViewCommands.dropFile, (file) => this.#downloads.drop(file))
    channels.serve(pageViewCommands.readBeginning, ({ file, length }) =>
      this.#downloads.readBeginning(file, length),
    )
    channels.serve(pageViewCommands.openKeptFile, async (file) => {
      const found = this.#downloads.isKept(file) ? await stat(file).catch(() => undefined) : undefined
      return found && { path: this.#options.offerFile(file), size: found.size }
    })
    channels.serve(pageViewCommands.openDeveloperTools, async ({ viewId }) => {
      const { targetId } = this.#view(viewId)
      await this.#engine.send('Target.openDevTools', { targetId })
    })
    channels.serve(pageViewCommands.tellInstalledScript, ({ viewId, documentId, scriptId, event, data }) =>
      this.#views
        .get(viewId)
        ?.installedScripts?.tellDocument(documentId, scriptId, event as UserScriptEvent, data),
    )
    channels.serve(pageViewCommands.renewScripts, async ({ viewId }) => {
      const { installedScripts } = this.#view(viewId)
      return installedScripts === undefined || installedScripts.renew()
    })
    channels.serve(pageViewCommands.viewsWithOutdatedScripts, () => this.#userScripts.outdatedViews())
    channels.serve(pageViewCommands.forgetPrivateScriptValues, () => this.#userScripts.endPrivateSession())
    channels.serve(pageViewCommands.forgetKeptSessions, (sinceMs) =>
      this.#options.askSessions('forgetSince', sinceMs),
    )
    channels.serve(pageViewCommands.isStrictSite, async ({ viewId, host }) => {
      const { session, targetId } = this.#view(viewId)
      const events = await this.#options.log.askFor(`https://${host}`, session, targetId)
      return events.some(({ args }) => args.params?.host === host && args.params.get_sts_state_result)
    })
    serveViewCommands(
      channels,
      (viewId) => this.#view(viewId),
      (viewId) => this.#opening.get(viewId)?.promise,
    )
    serveBusyScripts(channels, this.#views)
    this.#agentPages.serve(channels)
    servePageTranslation(channels, (viewId) => this.#view(viewId))
    channels.serve(pageViewCommands.closePrintQuestion, () => closePrintQuestion(this.#engine))
    channels.serve(
      pageViewCommands.hasPrintQuestion,
      async () => (await findPrintQuestion(this.#engine)) !== undefined,
    )
    serveViewPictures(channels, (viewId) => this.#view(viewId), this.#options)
    serveDocumentTexts(channels, (viewId) => this.#view(viewId), this.#options)
    serveEngineCache(channels, this.#options.window, () =>
      [...this.#views.values()].flatMap(({ settings, session }) =>
        settings.current.incognito ? [session] : [],
      ),
    )
    serveViewCookies(channels, (viewId) => this.#views.get(viewId)?.session)
  }

  async #watchTargets(documents: DocumentWatch): Promise<void> {
    documents.follow((request) => {
      this.#onDocumentRequest(request).catch(ignoreIfGone)
    })
    this.#engine.on('Fetch.authRequired', (challenge) => {
      const view = this.#viewOfFrame(challenge.frameId)
      void this.#documentRequests.onAuthRequired(view, challenge)
    })
    this.#engine.on('Target.targetCreated', ({ targetInfo }) => this.#newWindows.onTargetCreated(targetInfo))
    this.#engine.on('Target.targetDestroyed', ({ targetId }) => {
      for (const [name, { paused }] of this.#early) if (paused.frameId === targetId) this.#early.delete(name)
      this.#newWindows.forgetTarget(targetId)
      const view = this.#viewsByTarget.get(targetId)
      if (view) this.#forget(view.id)
    })
    await this.#engine.send('Target.setDiscoverTargets', { discover: true })
  }

  async #onDocumentRequest(paused: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const { requestId, request, frameId } = paused
    this.#cookies.noteRequest(() => this.#ordinarySessions())
    const name = openingName(request.url)
    if (name) return this.#onOpeningRequest(paused, name)
    if (this.#newWindows.hold(paused)) return
    const view = this.#viewOfFrame(frameId)
    const asking = view?.frames.get(frameId)
    const isFramed = paused.resourceType === 'Document' && asking?.parentId !== undefined
    const page = isFramed ? view?.frames.get(asking.parentId ?? '') : asking
    const { extensions } = this.#options
    if (await showPageInTab(this.#engine, paused, view, extensions)) return
    const { files } = extensions
    if (await files.answer(this.#engine, paused, page?.document.url ?? '', view?.contentScripts)) return
    if (view) {
      view.navigations.notePaused(paused)
      return this.#documentRequests.onPaused(view, paused)
    }
    await this.#engine.send('Fetch.continueRequest', { requestId })
  }

  async #onOpeningRequest(
    paused: Protocol.Fetch.RequestPausedEvent,
    name: string,
    attached?: Promise<CDPSession>,
  ): Promise<void> {
    const { requestId, frameId } = paused
    const announced = this.#announced.get(name)
    this.#newWindows.forgetTarget(frameId)
    if (!announced && this.#viewOfFrame(frameId)) return this.#tellOfWayBack(paused)
    const attaching = attached ?? this.#attach(frameId)
    attaching.catch(ignoreIfGone)
    if (!announced) return void this.#early.set(name, { paused, attaching })
    this.#announced.delete(name)
    this.#early.delete(name)
    if (announced.isFollowing) await this.#beginEmpty(paused)
    // Refused, the request leaves no trace in the view's history.
    else await this.#engine.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    const view = await this.#open(announced, frameId, { attaching })
    // It answers when the engine has a process for the page.
    await view.session.send('Page.enable')
    this.#endOpening(view.id)
    view.tell(pageViewEvents.opened, {})
  }

  /** Somebody has gone back to what a view has begun with. */
  async #tellOfWayBack(paused: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const { requestId, frameId } = paused
    await this.#engine.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    const view = this.#viewsByTarget.get(frameId)
    if (!view?.isFollowing) return
    view.navigations.notePaused(paused)
    view.tell(pageViewEvents.wentBack, {})
  }

  /** Resolves when the empty document is there, to which later pages can go back. */
  async #beginEmpty({ requestId, request, frameId }: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const isThere = Promise.withResolvers<void>()
    const follow = ({ targetInfo }: Protocol.Target.TargetInfoChangedEvent) => {
      if (targetInfo.targetId === frameId && targetInfo.url === request.url) isThere.resolve()
    }
    this.#engine.on('Target.targetInfoChanged', follow)
    const responseHeaders = [{ name: 'Content-Type', value: 'text/html' }]
    await this.#engine.send('Fetch.fulfillRequest', { requestId, responseCode: 200, responseHeaders })
    await isThere.promise
    this.#engine.off('Target.targetInfoChanged', follow)
  }

  #attach(targetId: string): Promise<CDPSession> {
    const connection = this.#engine.connection() as Connection
    return connection.createSession({ targetId } as Protocol.Target.TargetInfo)
  }

  async #open(
    { viewId, settings, userScripts, runsInstalledScripts, tabId, isFollowing = false }: AnnouncedView,
    targetId: string,
    { openerAddress, attaching = this.#attach(targetId) }: HowToOpen,
  ): Promise<LiveView> {
    const session = await attaching
    const view = new LiveView({
      id: viewId,
      targetId,
      session,
      settings,
      openerAddress,
      identity: this.#identity,
      window: this.#window,
    })
    view.isFollowing = isFollowing
    this.#views.set(viewId, view)
    this.#viewsByTarget.set(targetId, view)
    view.worlds.onMessage = (message, isAsked) => this.#onPageMessage(view, message, isAsked)
    for (const script of this.#options.pageScripts) view.scripts.addPageScript(script)
    for (const script of userScripts) view.scripts.addUserScript(script)
    if (tabId !== undefined) view.keptSession = new ViewKeptSession(view, tabId, this.#options.askSessions)
    if (tabId !== undefined && !settings.incognito)
      view.keptAnswers = new ViewKeptAnswers(view, tabId, this.#options.askAnswers)
    if (runsInstalledScripts) {
      // No script is meant for a private tab alone.
      const scriptsTab = settings.incognito ? undefined : tabId
      view.installedScripts = new ViewUserScripts(view, this.#userScripts, scriptsTab)
      view.contentScripts = new ViewContentScripts(view, this.#options.extensions)
    }
    this.#newWindows.followCalls(view)
    return view
  }

  #onPageMessage(view: LiveView, told: PageMessage, isAsked: boolean): unknown {
    this.#cookies.noteLife()
    const message = { ...told, value: cutReport(told.name as keyof PageReports, told.value as never) }
    const { name, value, ...frame } = message
    if (value === undefined && told.value !== undefined) return undefined
    const take = this.#takers.get(name)
    if (take) return take(view, value, frame)
    if (name === 'formText' && (value as PageReports['formText']).pending) view.frames.isFilled = true
    if (name === 'fullscreen' && frame.isMainFrame) view.settings.fillScreen(value === true)
    if (isAsked) return view.ask(pageViewQuestions.pageAsk, message)
    view.tell(pageViewEvents.pageMessage, { message })
    return undefined
  }

  #viewOfFrame(frameId: string): LiveView | undefined {
    return this.#viewsByTarget.get(frameId) ?? this.#views.values().find((view) => view.frames.get(frameId))
  }

  #view(id: number): LiveView {
    const view = this.#views.get(id)
    if (!view) throw new Error(`there is no page view ${id}`)
    return view
  }

  #endOpening(viewId: number): void {
    this.#opening.get(viewId)?.resolve()
    this.#opening.delete(viewId)
  }

  #forget(id: number): void {
    this.#endOpening(id)
    const view = this.#views.get(id)
    if (!view) return
    this.#views.delete(id)
    this.#viewsByTarget.delete(view.targetId)
    for (const relative of view.relatives) relative.relatives.delete(view)
    view.installedScripts?.close()
    view.contentScripts?.close()
    this.#agentPages.forgetView(view)
    this.#questions.dropView(id)
    this.#newWindows.forgetView(view)
    this.#downloads.forgetView(this.#views.values())
  }
}
