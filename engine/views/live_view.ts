import type { CDPSession } from 'puppeteer-core'
import { openingName } from '../../protocol/opening_address.ts'
import type { PageQuestion } from '../../protocol/page_views.ts'
import type { VexlanWebViewSettings } from '../../protocol/web_view/web_view.ts'
import type { ChannelMethod } from '../../protocol/wire/wire.ts'
import type { ViewContentScripts } from '../extension_runtime/view_content_scripts.ts'
import type { ViewUserScripts } from '../userscripts/view_user_scripts.ts'
import { tellOfBrokenDocuments } from './broken_documents.ts'
import { ViewCertificates } from './certificates.ts'
import { limitConsole } from './console_limit.ts'
import { ViewDepartures } from './departures.ts'
import { ViewFind } from './find.ts'
import { FirstDocument } from './first_document.ts'
import { followViewers, takeMadeDocuments } from './framed_documents.ts'
import { ViewFrames } from './frames.ts'
import { ViewHistory } from './history.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { ViewKeptAnswers } from './kept_answers.ts'
import type { ViewKeptSession } from './kept_session.ts'
import { ViewLastWords } from './last_words.ts'
import { ViewLoads } from './loads.ts'
import { ViewNavigations } from './navigations.ts'
import { ViewScripts } from './page_scripts.ts'
import { pageWorldLink, ViewWorlds } from './page_world.ts'
import { leaveOutOfPrint } from './printing.ts'
import { ReturningFrames } from './returning_frames.ts'
import { ViewSizeGestures } from './size_gestures.ts'
import type { EngineIdentity } from './user_agent.ts'
import { ViewSettings } from './view_settings.ts'
import { ViewWork } from './work.ts'

/** The way from a view to the window. */
export interface ViewWindow {
  tell<T extends { readonly viewId: number }>(event: ChannelMethod<T, void>, argument: T): void
  ask<T, G>(question: PageQuestion<T, G>, viewId: number, value: T): Promise<G | undefined>
}
interface LiveViewOptions {
  readonly id: number
  readonly targetId: string
  readonly session: CDPSession
  readonly settings: VexlanWebViewSettings
  readonly openerAddress: string | undefined
  readonly identity: EngineIdentity
  readonly window: ViewWindow
}
/** `aroundId`: the frame in which that of another process lies. */
type PrepareSession = (session: CDPSession, aroundId?: string) => void

/** The engine's end of one page element. */
export class LiveView {
  readonly id: number
  /** Also the id of its main frame: it stays the same for the view's whole life. */
  readonly targetId: string
  /** Of the main frame and all that share its process. */
  readonly session: CDPSession
  readonly firstDocument: FirstDocument
  readonly frames: ViewFrames
  readonly certificates: ViewCertificates
  readonly departures: ViewDepartures
  readonly find: ViewFind
  readonly history: ViewHistory
  readonly lastWords: ViewLastWords
  readonly loads = new ViewLoads(this)
  readonly navigations: ViewNavigations
  readonly returningFrames: ReturningFrames
  readonly scripts: ViewScripts
  readonly worlds: ViewWorlds
  readonly settings: ViewSettings
  readonly sizeGestures = new ViewSizeGestures(this)
  readonly work = new ViewWork(this)
  /** None where the person's scripts have no business. */
  installedScripts: ViewUserScripts | undefined
  contentScripts: ViewContentScripts | undefined
  /** None without a tab. */
  keptSession: ViewKeptSession | undefined
  /** None without a tab, or of a private one. */
  keptAnswers: ViewKeptAnswers | undefined
  /** Its first document was an empty one, which stands for what the tab has shown before. */
  isFollowing = false
  /** The page that has opened it. */
  readonly openerAddress: string | undefined
  /** Who has opened it, and whom it has opened, unless they were parted from the start: they can send it elsewhere. */
  readonly relatives = new Set<LiveView>()
  /** Nothing runs in it. */
  isFrozen = false
  isSoundHalted = false
  readonly #window: ViewWindow
  /** Of all processes that show a part of the page now. */
  readonly sessions = new Set<CDPSession>()
  readonly #preparations: PrepareSession[] = []

  constructor(options: LiveViewOptions) {
    this.id = options.id
    this.targetId = options.targetId
    this.session = options.session
    this.openerAddress = options.openerAddress
    this.#window = options.window
    this.#addSession(this.session)
    this.frames = new ViewFrames(this)
    this.firstDocument = new FirstDocument(this)
    this.departures = new ViewDepartures(this)
    this.find = new ViewFind(this)
    this.settings = new ViewSettings(this, options.identity, options.settings)
    this.certificates = new ViewCertificates(this)
    this.history = new ViewHistory(this)
    this.navigations = new ViewNavigations(this)
    this.scripts = new ViewScripts(this)
    this.scripts.add(pageWorldLink)
    this.worlds = new ViewWorlds(this)
    this.lastWords = new ViewLastWords(this)
    this.returningFrames = new ReturningFrames(this)
    limitConsole(this)
    tellOfBrokenDocuments(this)
    followViewers(this)
    takeMadeDocuments(this)
    leaveOutOfPrint(this)
  }

  /** What the main frame shows. */
  get address(): string {
    return this.frames.get(this.targetId)?.document.url ?? ''
  }

  /** Nothing can run there yet. A window that a page has opened has a document from the first. */
  get isEmpty(): boolean {
    return this.openerAddress === undefined && this.address === ''
  }

  tell<T extends { readonly viewId: number }>(
    event: ChannelMethod<T, void>,
    fields: Omit<T, 'viewId'>,
  ): void {
    this.#window.tell(event, { ...fields, viewId: this.id } as T)
  }

  /** Resolves with nothing when nobody answers or the view goes. */
  ask<T, G>(question: PageQuestion<T, G>, value: T): Promise<G | undefined> {
    return this.#window.ask(question, this.id, value)
  }

  /**
   * Frames of other sites run in processes of their own, each with its own session. What is sent from here reaches
   * each session before the first document that it shows, also sessions still to come.
   */
  onEachSession(prepare: PrepareSession): void {
    this.#preparations.push(prepare)
    for (const session of this.sessions) prepare(session)
  }

  /** Whichever frame it concerns acts on it; those without our scripts stay silent. */
  tellFrames(name: string): void {
    for (const frameId of this.frames.ids()) this.worlds.ask(name, null, frameId).catch(() => {})
  }

  #addSession(session: CDPSession, aroundId?: string): void {
    this.sessions.add(session)
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const frame = session.connection()?.session(sessionId)
      if (!frame) return
      this.#addSession(frame, targetInfo.parentFrameId)
      void frame.send('Runtime.runIfWaitingForDebugger').catch(ignoreIfGone)
    })
    session.on('Target.detachedFromTarget', ({ sessionId }) => {
      for (const each of this.sessions) if (each.id() === sessionId) this.sessions.delete(each)
    })
    const known = new Set<string>()
    session.on('Page.frameNavigated', ({ frame }) => known.add(frame.id))
    void session.send('Page.enable').catch(ignoreIfGone)
    // A window that a page has opened may have its first document before the protocol tells of any.
    void session.send('Page.getFrameTree').then(({ frameTree: { frame } }) => {
      if (!known.has(frame.id) && frame.url !== '' && !openingName(frame.url))
        session.emit('Page.frameNavigated', { frame, type: 'Navigation' })
    }, ignoreIfGone)
    void session
      .send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'iframe' }, { exclude: true }],
      })
      .catch(ignoreIfGone)
    for (const prepare of this.#preparations) prepare(session, aroundId)
  }
}
