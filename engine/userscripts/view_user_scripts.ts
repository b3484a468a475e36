import { isDeepStrictEqual } from 'node:util'
import type { Protocol } from 'puppeteer-core'
import { protectedPageKind } from '../../protocol/protected_pages.ts'
import type { UserScriptRun, UserScriptValueChanges } from '../../protocol/user_script_runs.ts'
import { hasFunctions, type UserScriptEvent } from '../../protocol/user_script_world.ts'
import { ignoreIfGone } from '../views/ignore_if_gone.ts'
import { hasLastWords } from '../views/last_words.ts'
import type { LiveView } from '../views/live_view.ts'
import { type LiveScript, ScriptDocument } from './script_document.ts'
import {
  asFileOf,
  codeText,
  freshName,
  isHurried,
  outsidePage,
  type ScriptTexts,
  scriptTexts,
  wantsPageWorld,
} from './script_text.ts'
import type { UserScripts } from './user_scripts.ts'

/** What will run in the next document, if it is that one. */
interface Prepared {
  readonly url: string
  readonly scripts: readonly PreparedScript[]
  /** Resolves with the engine's names when it has them all. */
  readonly registered: Promise<readonly string[]>
}

interface PreparedScript {
  readonly run: UserScriptRun
  readonly texts: ScriptTexts
}

/** Code that the engine runs in each document until it is taken back. */
interface KeptCode {
  readonly name: string
  readonly identifier: Promise<string>
}

/** A page must not wait for ever for its scripts. */
const patienceMs = 2000

/**
 * The userscripts of one view. Only those that a document matches are registered, and of them only what has to be there
 * before the page's own scripts: the engine compiles all of it for every page. The rest follows when the page has begun.
 */
export class ViewUserScripts {
  readonly #view: LiveView
  readonly #scripts: UserScripts
  readonly #tabId: string | undefined
  #preparing: Promise<unknown> = Promise.resolve()
  #renewing: Promise<unknown> = Promise.resolve()
  #documentId = ''
  #prepared: Prepared | undefined
  /** By the script's version. The next page mostly needs the same: it is long, and on its way the page would wait. */
  readonly #keptCode = new Map<string, KeptCode>()
  #document: ScriptDocument | undefined
  #hasPage: boolean
  /** Nothing may adapt the page where it is; it may go on to another of its addresses. */
  #isProtected = false

  constructor(view: LiveView, scripts: UserScripts, tabId: string | undefined) {
    this.#view = view
    this.#hasPage = view.isFollowing
    this.#tabId = tabId
    this.#scripts = scripts
    const { session, targetId } = view
    scripts.follow(this)
    session.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      // Documents from a service worker are never held, so theirs must be ready by then.
      if (frameId === targetId && !/sameDocument/i.test(navigationType)) void this.prepare(url)
    })
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === targetId) this.#enter(frame)
    })
    session.on('Page.navigatedWithinDocument', ({ frameId }) => {
      if (frameId !== targetId) return
      if (!this.#isProtected && !this.#document?.scripts.some(({ run }) => run.adapts)) return
      this.#renewing = this.#renewing.then(() => this.#followStep()).catch(ignoreIfGone)
    })
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      this.#document?.receive(name, executionContextId, payload).catch(ignoreIfGone)
    })
  }

  get id(): number {
    return this.#view.id
  }

  get isPrivate(): boolean {
    return this.#view.settings.current.incognito === true
  }

  close(): void {
    this.#scripts.forget(this)
    this.#document?.end()
  }

  /**
   * Brings the page's scripts up to date, as far as that can be done while it is open. Answers false when it has to be
   * loaded anew for the rest; then nothing has changed.
   */
  renew(): Promise<boolean> {
    const renewed = this.#renewing.then(() => this.#renew())
    this.#renewing = renewed.catch(() => {})
    return renewed
  }

  async #renew(): Promise<boolean> {
    const { address } = this.#view
    const wanted = await this.#runsFor(address)
    const change = changeBetween(this.#running, wanted)
    const { gone, come } = change
    if (gone.some(({ adapts }) => adapts !== 'styles') || come.some(({ adapts }) => !adapts)) return false
    await this.#switch(change, address)
    return true
  }

  /** The page has gone on to another of its addresses, such as its sign-in, where nothing may adapt it. */
  async #followStep(): Promise<void> {
    const { address } = this.#view
    this.#isProtected = protectedPageKind(address) !== undefined
    const wanted = await this.#runsFor(address)
    const isAdapting = ({ adapts }: UserScriptRun) => !!adapts
    const change = changeBetween(this.#running.filter(isAdapting), wanted.filter(isAdapting))
    if (change.gone.some(({ adapts }) => adapts === 'all')) await this.#view.session.send('Page.reload')
    else await this.#switch(change, address)
  }

  get #running(): readonly UserScriptRun[] {
    return this.#document?.scripts.flatMap(({ run, isOff }) => (isOff ? [] : run)) ?? []
  }

  async #switch({ gone, come }: Change, address: string): Promise<void> {
    for (const run of gone) await this.#document?.switchStyles(run, false)
    for (const run of come)
      if (!(await this.#document?.switchStyles(run, true)))
        await this.#runLate(this.#documentId, withoutFragment(address), [run])
  }

  async #runsFor(address: string): Promise<readonly UserScriptRun[]> {
    if (!isWebPage(address)) return []
    const page = { url: withoutFragment(address), tabId: this.#tabId }
    const runs = await this.#scripts.runsFor(page, this.isPrivate)
    // Behind the sign may stand which page of the site it is, such as its sign-in.
    return protectedPageKind(address) === undefined ? runs : runs.filter(({ adapts }) => !adapts)
  }

  /** Whether something of theirs has to be there before the page's own scripts. */
  async wantsStart(address: string): Promise<boolean> {
    return (await this.#runsFor(address)).some(isHurried)
  }

  /** To be called while the document's answer is held. */
  async prepare(address: string): Promise<void> {
    const prepared = this.#preparing.then(() => this.#prepare(address))
    this.#preparing = prepared.catch(ignoreIfGone)
    const late = Promise.withResolvers<void>()
    const timer = setTimeout(late.resolve, patienceMs)
    await Promise.race([this.#preparing, late.promise])
    clearTimeout(timer)
  }

  /** As with the scripts of extensions. */
  async untilRegistered(): Promise<void> {
    await this.#prepared?.registered
  }

  tell(scriptId: string, event: UserScriptEvent, data: unknown): void {
    this.#document?.tell(scriptId, event, data).catch(ignoreIfGone)
  }

  /** Nothing that was meant for another document reaches this one. */
  tellDocument(documentId: string, scriptId: string, event: UserScriptEvent, data: unknown): void {
    if (this.#document?.id === documentId) this.tell(scriptId, event, data)
  }

  async #prepare(address: string): Promise<void> {
    const url = withoutFragment(address)
    const runs = await this.#runsFor(address)
    const before = this.#prepared
    const known = before?.scripts.map(({ run }) => run)
    if (before?.url === url && isDeepStrictEqual(known, runs)) return
    this.#unregister(before)
    const scripts = runs.map((run) => this.#textsFor(run, url))
    const hurried = scripts.filter(({ run }) => isHurried(run))
    this.#keepCode(hurried.flatMap(({ run }) => (run.runAt === 'documentStart' ? run : [])))
    const registered = Promise.all(hurried.flatMap((script) => this.#open(script)))
    registered.catch(() => {})
    this.#prepared = { url, scripts, registered }
  }

  #placeOf(run: UserScriptRun, url: string) {
    const { isPrivate } = this
    return { url, isPrivate, appVersion: this.#scripts.appVersion, postName: namesOf(run).postName }
  }

  #keepCode(runs: readonly UserScriptRun[]): void {
    const versions = new Set(runs.map(({ version }) => version))
    for (const [version, { identifier }] of this.#keptCode) {
      if (versions.has(version)) continue
      this.#keptCode.delete(version)
      this.#remove(identifier.then((each) => [each]))
    }
    for (const run of runs) {
      if (this.#keptCode.has(run.version)) continue
      const name = freshName()
      const source = asFileOf(run, `const ${name} = window === top && (${codeText(run)})`)
      const identifier = this.#register({ source, ...worldOf(run, wantsPageWorld(run)) })
      identifier.catch(() => {})
      this.#keptCode.set(run.version, { name, identifier })
    }
  }

  #open({ run, texts: { opening, run: runCode, isInPage } }: PreparedScript): readonly Promise<string>[] {
    const kept = run.runAt === 'documentStart' ? this.#keptCode.get(run.version) : undefined
    return opening.map((text) => {
      const runsNow = kept && text.isInPage === isInPage
      const source = runsNow ? `${text.source}\n;${runCode(kept.name)}` : text.source
      return this.#register({ source, ...worldOf(run, text.isInPage) })
    })
  }

  /**
   * Nobody waits for its answer: the engine takes it in before it goes on with the page, but in a window that a page has
   * just opened. There it takes nothing in until the first document has begun, and then it is to run at once.
   */
  async #register(script: Protocol.Page.AddScriptToEvaluateOnNewDocumentRequest): Promise<string> {
    const added = await this.#view.session.send('Page.addScriptToEvaluateOnNewDocument', {
      ...script,
      runImmediately: !this.#hasPage,
    })
    return added.identifier
  }

  #unregister(prepared: Prepared | undefined): void {
    if (prepared) this.#remove(prepared.registered)
  }

  #remove(registered: Promise<readonly string[]>): void {
    registered
      .then((identifiers) =>
        Promise.all(
          identifiers.map((identifier) =>
            this.#view.session.send('Page.removeScriptToEvaluateOnNewDocument', { identifier }),
          ),
        ),
      )
      .catch(ignoreIfGone)
  }

  #enter({ url: address, urlFragment = '', loaderId, unreachableUrl }: Protocol.Page.Frame): void {
    const prepared = this.#prepared
    this.#prepared = undefined
    this.#unregister(prepared)
    this.#document?.end()
    this.#document = undefined
    this.#documentId = loaderId
    const url = withoutFragment(address)
    if (unreachableUrl || !isWebPage(url)) return
    this.#hasPage = true
    this.#isProtected = protectedPageKind(address + urlFragment) !== undefined
    if (prepared?.url === url) this.#enterPrepared(loaderId, prepared).catch(ignoreIfGone)
    else this.#runMissed(loaderId, address + urlFragment).catch(ignoreIfGone)
  }

  #add(id: string, url: string, runs: readonly UserScriptRun[]): readonly LiveScript[] {
    const scripts = runs.map((run) => this.#link(run))
    if (scripts.length === 0) return scripts
    const place = { id, url, view: this.#view, owner: this, shared: this.#scripts }
    this.#document ??= new ScriptDocument(place)
    this.#document.scripts.push(...scripts)
    return scripts
  }

  /** The protocol's `Runtime` domain is off, so each world of each document is linked by hand. */
  #link(run: UserScriptRun): LiveScript {
    const { session, targetId: frameId } = this.#view
    const { worldName, postName } = namesOf(run)
    const context = session
      .send('Page.createIsolatedWorld', { frameId, worldName })
      .then(({ executionContextId }) => executionContextId)
    context.catch(() => {})
    session
      .send('Runtime.addBinding', { name: postName, executionContextName: worldName })
      .catch(ignoreIfGone)
    return { run, postName, context }
  }

  /** The document has come before its scripts were ready. */
  async #runMissed(id: string, address: string): Promise<void> {
    const runs = await this.#runsFor(address)
    if (!this.#document) await this.#runLate(id, withoutFragment(address), runs)
  }

  async #runLate(id: string, url: string, runs: readonly UserScriptRun[]): Promise<void> {
    const current = this.#view.frames.get(this.#view.targetId)?.document.url ?? ''
    if (this.#documentId !== id || withoutFragment(current) !== url) return
    const scripts = this.#add(id, url, runs)
    await this.#runNow(
      scripts,
      scripts.map(({ run }) => this.#textsFor(outsidePage(run), url)),
      true,
    )
  }

  /** Its document is there, and there is no way into the page's world any more. */
  async runApart(run: UserScriptRun): Promise<void> {
    const script = this.#document?.scripts.find((each) => each.run === run)
    const url = withoutFragment(this.#view.frames.get(this.#view.targetId)?.document.url ?? '')
    if (script) await this.#runNow([script], [this.#textsFor(outsidePage(run), url)], true)
  }

  #textsFor(run: UserScriptRun, url: string): PreparedScript {
    return { run, texts: scriptTexts(run, this.#placeOf(run, url)) }
  }

  async #enterPrepared(id: string, { url, scripts }: Prepared): Promise<void> {
    const runs = scripts.map(({ run }) => run)
    const live = this.#add(id, url, runs)
    const mayHaveNews = await this.#view.lastWords.untilHeard()
    await this.#runNow(live, scripts, false, mayHaveNews ? await this.#changesSince(runs, url) : undefined)
    await Promise.all(live.map((script) => isHurried(script.run) && this.#runIfMissing(script)))
  }

  /** What the page before this one has stored as it went, by script. */
  async #changesSince(
    before: readonly UserScriptRun[],
    url: string,
  ): Promise<ReadonlyMap<string, UserScriptValueChanges>> {
    const changes = new Map<string, UserScriptValueChanges>()
    for (const { id, values } of await this.#runsFor(url)) {
      const known = before.find((run) => run.id === id)?.values
      if (!known || isDeepStrictEqual(values, known)) continue
      const gone = Object.fromEntries(Object.keys(known).map((name) => [name, null]))
      changes.set(id, { ...gone, ...values })
    }
    return changes
  }

  /** A page from a service worker waits for nobody, and the engine may have taken the script in too late. */
  async #runIfMissing({ run, context }: LiveScript): Promise<void> {
    const expression = "Object.hasOwn(globalThis, 'vexlan')"
    const contextId = await context
    const { result } = await this.#view.session.send('Runtime.evaluate', { expression, contextId })
    if (result.value === false) await this.runApart(run)
  }

  /** What the engine has registered is there already. */
  async #runNow(
    live: readonly LiveScript[],
    prepared: readonly PreparedScript[],
    isMissed: boolean,
    changes?: ReadonlyMap<string, UserScriptValueChanges>,
  ): Promise<void> {
    await Promise.all(live.map(({ context }) => context))
    const sent: Promise<void>[] = []
    for (const [index, script] of live.entries()) {
      const { run, texts } = prepared[index] as PreparedScript
      const news = changes?.get(run.id)
      if (!isMissed && run.runAt === 'documentStart') {
        if (news) this.tell(run.id, 'UpdatedValues', news)
        continue
      }
      const missed = isMissed || !isHurried(run) ? texts.opening : []
      const code = { source: asFileOf(run, texts.run(codeText(run), news)), isInPage: texts.isInPage }
      for (const { source, isInPage } of [...missed, code])
        sent.push(this.#evaluate(script, source, isInPage))
    }
    await Promise.all(sent)
    await Promise.all(live.map((script) => this.#hearLastWords(script)))
  }

  async #hearLastWords({ run, context }: LiveScript): Promise<void> {
    const document = this.#document
    const hear = async (message: string) => document?.receiveLast(run, message)
    if (hasFunctions(run.grant) && hasLastWords(run.code))
      await this.#view.lastWords.follow(await context, true, hear)
  }

  async #evaluate({ context }: LiveScript, expression: string, isInPage: boolean): Promise<void> {
    // Its own world goes with the document, so nothing of it reaches the next one.
    const contextId = await context
    await this.#view.session.send('Runtime.evaluate', { expression, ...(!isInPage && { contextId }) })
  }
}

interface Change {
  readonly gone: readonly UserScriptRun[]
  readonly come: readonly UserScriptRun[]
}

function changeBetween(running: readonly UserScriptRun[], wanted: readonly UserScriptRun[]): Change {
  return {
    gone: running.filter((run) => !wanted.some((other) => isSame(run, other))),
    come: wanted.filter((run) => !running.some((other) => isSame(run, other))),
  }
}

/** Whether a page would notice no difference. */
function isSame(one: UserScriptRun, other: UserScriptRun): boolean {
  return one.id === other.id && one.code === other.code && one.headerText === other.headerText
}

function worldOf(run: UserScriptRun, isInPage: boolean): { readonly worldName?: string } {
  return isInPage ? {} : { worldName: namesOf(run).worldName }
}

function namesOf({ id, adapts, version }: UserScriptRun) {
  // Another version of it may come into the same document, where a world takes only one.
  const name = adapts ? `${id}-${version.slice(0, 16)}` : id
  return { worldName: `userscript ${name}`, postName: `vexlanPost_${name.replaceAll('-', '_')}` }
}

function isWebPage(url: string): boolean {
  return /^https?:/.test(url)
}

function withoutFragment(url: string): string {
  return url.split('#')[0] as string
}
