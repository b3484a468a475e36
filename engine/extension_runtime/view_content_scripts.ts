import { isDeepStrictEqual } from 'node:util'
import type { CDPSession, Protocol } from 'puppeteer-core'
import type { MessageSender } from '../../protocol/extension_link.ts'
import type { RunningExtension } from '../../protocol/extension_runs.ts'
import { ignoreIfGone } from '../views/ignore_if_gone.ts'
import { hasLastWords } from '../views/last_words.ts'
import type { LiveView } from '../views/live_view.ts'
import { PageStyles } from '../views/page_styles.ts'
import { runInPageWorld } from '../views/run_in_page_world.ts'
import type { FrameAddress, FramePlan } from './content_scripts.ts'
import type { ExtensionDocument } from './extension_document.ts'
import type { ExtensionRuntime } from './extension_runtime.ts'
import { FrameExtension } from './frame_extension.ts'
import {
  apiText,
  hasRun,
  messagesOf,
  onceRooted,
  onlyHere,
  onlyThere,
  ownScripts,
  pageWorldScripts,
  postNameOf,
  worldNameOf,
} from './page_script_text.ts'
import { PanelExtension } from './panel_extension.ts'

interface StartScript {
  readonly source: string
  /** None for the page's own world. */
  readonly worldName?: string
}

/** What will run in a document before its own first script, if it is that one. */
interface Prepared {
  readonly frame: FrameAddress
  readonly plans: readonly FramePlan[]
  readonly scripts: readonly StartScript[]
  readonly identifiers: Map<CDPSession, Promise<readonly string[]>>
}

type ApiPlan = Pick<FramePlan, 'extension' | 'styles' | 'scripts'>
const noScripts = { start: [], end: [], idle: [] }

const isBlank = (address: string) => /^about:(blank|srcdoc)/.test(address)
function lackOf(address: string): FrameAddress['lacksAddress'] {
  if (isBlank(address)) return 'blank'
  return /^(blob|data):/.test(address) ? 'made' : undefined
}

/** A page must not wait for ever for its scripts. */
const patienceMs = 2000

/** The extensions in the frames of one view. */
export class ViewContentScripts {
  readonly styles: PageStyles
  readonly #view: LiveView
  readonly #runtime: ExtensionRuntime
  /** By the frame. */
  readonly #prepared = new Map<string, Prepared>()
  readonly #documents = new Map<string, FrameExtension[]>()
  readonly #panels = new Map<string, PanelExtension>()
  readonly #documentIds = new Map<string, string>()
  readonly #frameNumbers: string[]
  #hasPage: boolean

  constructor(view: LiveView, runtime: ExtensionRuntime) {
    this.#view = view
    this.#hasPage = view.isFollowing
    this.#runtime = runtime
    this.styles = new PageStyles(view)
    this.#frameNumbers = [view.targetId]
    runtime.views.add(this)
    view.onEachSession((session) => {
      for (const prepared of this.#prepared.values()) this.#register(prepared, session)
      session.on('Page.frameNavigated', ({ frame }) => {
        this.#enter(session, frame).catch(ignoreIfGone)
      })
      session.on('Page.frameDetached', ({ frameId }) => {
        if (this.#documents.get(frameId)?.[0]?.session === session || this.#panels.has(frameId))
          this.#leave(frameId)
      })
      session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
        for (const document of [...this.#documents.values()].flat())
          document.receive(session, name, executionContextId, payload).catch(ignoreIfGone)
      })
    })
  }

  get id(): number {
    return this.#view.id
  }

  get address(): string {
    return this.#view.address
  }

  get session(): CDPSession {
    return this.#view.session
  }

  get isPrivate(): boolean {
    return this.#view.settings.current.incognito === true
  }

  close(): void {
    this.#runtime.views.delete(this)
    for (const frameId of [...this.#documents.keys(), ...this.#panels.keys()]) this.#leave(frameId)
  }

  /** The documents in which the extension has scripts. The main frame comes first. */
  documentsOf(id: string): readonly ExtensionDocument[] {
    const panels = this.panels().filter(({ extension }) => extension.id === id)
    const documents = this.#view.frames
      .ids()
      .flatMap(
        (frameId) => this.#documents.get(frameId)?.filter(({ extension }) => extension.id === id) ?? [],
      )
    return [...documents, ...panels]
  }

  panels(): readonly PanelExtension[] {
    return [...this.#panels.values()]
  }

  /** The extension's own page in a frame, which has just spoken. */
  panelIn(frameId: string, extension: RunningExtension): PanelExtension {
    const known = this.#panels.get(frameId)
    if (known) return known
    const describe = async () => {
      const { pathname = '', search = '' } = URL.parse(this.addressOf(frameId)) ?? {}
      const origin = `chrome-extension://${extension.id}`
      return { ...(await this.#describe(extension, frameId)), url: origin + pathname + search, origin }
    }
    const panel = new PanelExtension({ runtime: this.#runtime, extension, frameId, describe })
    this.#panels.set(frameId, panel)
    return panel
  }

  /** As extensions call it: 0 is the main frame. */
  numberOf(frameId: string): number {
    const known = this.#frameNumbers.indexOf(frameId)
    return known < 0 ? this.#frameNumbers.push(frameId) - 1 : known
  }

  addressOf(frameId: string): string {
    return this.#view.frames.get(frameId)?.document.url ?? ''
  }

  /** Whom it belongs to: a frame may have no address of its own, and still be a part of its site. */
  siteOf(frameId: string): URL | null {
    const { document, parentId } = this.#view.frames.get(frameId) ?? {}
    if (!document) return null
    if (isBlank(document.url) && parentId !== undefined) return this.siteOf(parentId)
    return URL.parse(/^https?:/.test(document.url) ? document.url : document.origin)
  }

  documentIdOf(frameId: string): string {
    return this.#documentIds.get(frameId) ?? ''
  }

  frameIds(): readonly string[] {
    return this.#view.frames.ids()
  }

  /** Whether something of theirs has to be there before the page's own scripts. */
  async wantsStart(address: string): Promise<boolean> {
    const plans = await this.#runtime.scripts.plansFor(this.#addressOf(this.#view.targetId, address))
    return plans.some(
      ({ styles, scripts, pageScripts }) =>
        styles.length + scripts.start.length + pageScripts.start.length > 0,
    )
  }

  /** To be called while the document's answer is held. */
  async prepare(frameId: string, address: string): Promise<void> {
    const late = Promise.withResolvers<void>()
    const timer = setTimeout(late.resolve, patienceMs)
    await Promise.race([this.#prepare(frameId, address).catch(ignoreIfGone), late.promise])
    clearTimeout(timer)
  }

  /** Resolves when the engine has taken in what was prepared for the main frame. It does so only between two documents. */
  async untilRegistered(): Promise<void> {
    await Promise.all(this.#prepared.get(this.#view.targetId)?.identifiers.values() ?? [])
  }

  /** The extension's world in a document, made when it has none yet. */
  async open(extension: RunningExtension, frameId: string): Promise<FrameExtension> {
    const known = this.#documents.get(frameId)?.find((each) => each.extension.id === extension.id)
    const document =
      known ?? this.#link(this.#view.frames.get(frameId)?.session ?? this.#view.session, frameId, extension)
    if (!known) document.ready = this.#addApi(document, { extension, styles: [], scripts: noScripts })
    await document.ready
    await this.#addMessages(document)
    return document
  }

  /** Nobody knows what will run there. */
  async #addMessages(document: FrameExtension): Promise<void> {
    if (document.hasMessages) return
    document.hasMessages = true
    const { messages = {} } = await messagesOf(document.extension)
    if (Object.keys(messages).length > 0) await document.ask('messages', messages)
  }

  async #prepare(frameId: string, address: string): Promise<void> {
    const frame = this.#addressOf(frameId, address)
    const plans = await this.#runtime.scripts.plansFor(frame)
    const before = this.#prepared.get(frameId)
    if (before?.frame.url === frame.url && isDeepStrictEqual(before.plans, plans)) return
    this.#unregister(frameId)
    if (plans.length === 0) return
    const scripts = (await Promise.all(plans.map((plan) => this.#startScripts(plan, frame)))).flat()
    const prepared: Prepared = { frame, plans, scripts, identifiers: new Map() }
    this.#prepared.set(frameId, prepared)
    for (const session of this.#view.sessions) this.#register(prepared, session)
  }

  #addressOf(frameId: string, address: string): FrameAddress {
    const url = address.split('#')[0] as string
    return { url, isTop: frameId === this.#view.targetId, isPrivate: this.isPrivate }
  }

  /** Most extensions are in no hurry: nothing of them holds the document up then. */
  async #startScripts(plan: FramePlan, frame: FrameAddress): Promise<readonly StartScript[]> {
    const own = await ownScripts(plan, 'start')
    const inPage = await pageWorldScripts(plan, 'start')
    const worldName = worldNameOf(plan.extension)
    const hasOwn = own.length > 0 || plan.styles.length > 0
    return [
      ...(hasOwn ? [{ source: await this.#apiText(plan, frame), worldName }] : []),
      ...(own.length > 0 ? [{ source: onceRooted(own, plan.extension), worldName }] : []),
      ...own.map((code, index) => ({ source: onlyHere(code, index), worldName })),
      ...inPage.map((code) => ({ source: onlyThere(code, frame) })),
    ]
  }

  /** Nobody waits for the answers: the engine takes the scripts in before it goes on with the page. */
  #register({ scripts, identifiers }: Prepared, session: CDPSession): void {
    const added = Promise.all(
      scripts.map((script) =>
        session.send('Page.addScriptToEvaluateOnNewDocument', { ...script, runImmediately: !this.#hasPage }),
      ),
    )
    identifiers.set(
      session,
      added.then(
        (all) => all.map(({ identifier }) => identifier),
        () => [],
      ),
    )
  }

  #unregister(frameId: string): void {
    const prepared = this.#prepared.get(frameId)
    this.#prepared.delete(frameId)
    for (const [session, added] of prepared?.identifiers ?? [])
      added
        .then((identifiers) =>
          Promise.all(
            identifiers.map((identifier) =>
              session.send('Page.removeScriptToEvaluateOnNewDocument', { identifier }),
            ),
          ),
        )
        .catch(ignoreIfGone)
  }

  #leave(frameId: string): void {
    for (const document of this.#documents.get(frameId) ?? []) document.end()
    this.#documents.delete(frameId)
    this.#panels.get(frameId)?.end()
    this.#panels.delete(frameId)
  }

  async #enter(session: CDPSession, frame: Protocol.Page.Frame): Promise<void> {
    const { id: frameId, url: address, loaderId, unreachableUrl } = frame
    // A window that a page has opened may tell of its first document twice.
    if (this.#documentIds.get(frameId) === loaderId) return
    this.#leave(frameId)
    // The engine doesn't tell of all that go with a page.
    for (const known of [...this.#documents.keys(), ...this.#panels.keys()])
      if (!this.#view.frames.get(known)) this.#leave(known)
    this.#documentIds.set(frameId, loaderId)
    if (unreachableUrl) return
    if (/^https?:/.test(address)) this.#hasPage = true
    const lacksAddress = lackOf(address)
    const site = lacksAddress && this.siteOf(frameId)?.href
    const shown = { ...this.#addressOf(frameId, site ?? address), lacksAddress }
    const prepared = this.#prepared.get(frameId)
    // The next document may be on its way already, with scripts of its own.
    const isInTime = prepared?.frame.url === shown.url && !lacksAddress
    if (isInTime) this.#unregister(frameId)
    const plans = isInTime ? prepared.plans : await this.#runtime.scripts.plansFor(shown)
    if (this.#documentIds.get(frameId) !== loaderId) return
    await Promise.all(plans.map((plan) => this.#run(session, frameId, plan, isInTime)))
  }

  async #run(session: CDPSession, frameId: string, plan: FramePlan, isInTime: boolean): Promise<void> {
    const { extension, styles } = plan
    const document = this.#link(session, frameId, extension)
    // Where a page may run no scripts, the engine runs none of ours by itself: once more does no harm.
    document.ready = this.#addApi(document, plan)
    await document.ready
    if (document.hasEnded) return
    if (frameId === this.#view.targetId) this.#hearLastWords(document, plan).catch(ignoreIfGone)
    for (const [index, code] of (await ownScripts(plan, 'start')).entries())
      if (!(await document.evaluate(hasRun(index)))) await document.evaluate(onlyHere(code, index))
    const inPage = async (code: string) =>
      void (await runInPageWorld(session, await document.contextId, `function () {\n${code}\n}`))
    if (!isInTime) for (const code of await pageWorldScripts(plan, 'start')) await inPage(code)
    if (styles.length > 0) this.#takeOverStyles(document, styles).catch(ignoreIfGone)
    for (const moment of ['end', 'idle'] as const) {
      const own = await ownScripts(plan, moment)
      const pageOwn = await pageWorldScripts(plan, moment)
      if (own.length + pageOwn.length === 0) continue
      await document.ask('reached', moment)
      for (const code of own) await document.evaluate(code)
      for (const code of pageOwn) await inPage(code)
    }
  }

  async #hearLastWords(document: FrameExtension, plan: FramePlan): Promise<void> {
    const moments = ['start', 'end', 'idle'] as const
    const scripts = (await Promise.all(moments.map((moment) => ownScripts(plan, moment)))).flat()
    const hear = (message: string) => document.receiveLast(message)
    if (scripts.some(hasLastWords)) await this.#view.lastWords.follow(await document.contextId, false, hear)
  }

  #apiText(plan: ApiPlan, frame: FrameAddress | undefined): Promise<string> {
    const { files } = this.#runtime
    const place = { isPrivate: this.isPrivate, filesAt: files.addressOf(plan.extension) }
    return apiText(plan, frame, place, (name) => files.readStyle(plan.extension, name))
  }

  async #addApi(document: FrameExtension, plan: ApiPlan): Promise<void> {
    const text = await this.#apiText(plan, undefined)
    await document.contextId
    // The world may have been made in the next document, which has told of itself by now.
    if (!document.hasEnded) await document.evaluate(text)
  }

  async #takeOverStyles(document: FrameExtension, names: readonly string[]): Promise<void> {
    const texts = await Promise.all(
      names.map((name) => this.#runtime.files.readStyle(document.extension, name)),
    )
    await this.styles.add(document.frameId, texts.join('\n'))
    await document.ask('dropStyles', null)
  }

  /** The protocol's `Runtime` domain is off, so each world of each document is linked by hand. */
  #link(session: CDPSession, frameId: string, extension: RunningExtension): FrameExtension {
    const worldName = worldNameOf(extension)
    const contextId = session
      .send('Page.createIsolatedWorld', { frameId, worldName })
      .then(({ executionContextId }) => executionContextId)
    session
      .send('Runtime.addBinding', { name: postNameOf(extension), executionContextName: worldName })
      .catch(ignoreIfGone)
    const describe = () => this.#describe(extension, frameId)
    const document = new FrameExtension({
      runtime: this.#runtime,
      extension,
      session,
      frameId,
      contextId,
      describe,
    })
    this.#documents.set(frameId, [...(this.#documents.get(frameId) ?? []), document])
    return document
  }

  async #describe(extension: RunningExtension, frameId: string): Promise<MessageSender> {
    const url = this.addressOf(frameId)
    const caller = { extension, url }
    return {
      id: extension.id,
      url,
      origin: this.#view.frames.get(frameId)?.document.origin ?? 'null',
      frameId: this.numberOf(frameId),
      documentId: this.documentIdOf(frameId),
      tab: await this.#runtime.askWindow(caller, 'host.tabOfView', [this.id]),
    }
  }
}
