import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { CDPSession, Browser as Chromium } from 'puppeteer-core'
import type { Channels } from '../../host/channels.ts'
import { apiFamilies, isGivenRight, isOperation } from '../../protocol/extension_api.ts'
import type { AskedByExtension } from '../../protocol/extension_link.ts'
import { hasWorkingPart, missingPartsOf } from '../../protocol/extension_parts.ts'
import type { AskExtensions, RunningExtension } from '../../protocol/extension_runs.ts'
import {
  allStopped,
  extensionRuntime,
  type KeptActionChanges,
  nothingRuns,
} from '../../protocol/extension_runtime.ts'
import { WebExtensionIssue } from '../../protocol/extensions.ts'
import { ignoreIfGone } from '../views/ignore_if_gone.ts'
import { ActiveTabs } from './active_tabs.ts'
import { ContentScripts } from './content_scripts.ts'
import type { ExtensionDocument } from './extension_document.ts'
import { ExtensionLink, type LinkPort, loadUnpacked, type SpeakingExtension } from './extension_link.ts'
import { uninstallPageKept } from './families/runtime.ts'
import { connectToTab, firstAnswer } from './families/tab_messages.ts'
import { hostFamilies } from './families.ts'
import type { Caller, HostFamily } from './family.ts'
import { FilesForPages, isOpened } from './files_for_pages.ts'
import { prepareCopy, rightsInEngine } from './our_copy.ts'
import { OwnRequestCookies } from './own_request_cookies.ts'
import { mayAsk } from './sites.ts'
import { StorageAnswers } from './storage_answers.ts'
import { untilUnused } from './until_unused.ts'
import type { ViewContentScripts } from './view_content_scripts.ts'
import { WindowQuestions } from './window_questions.ts'
import { withoutNulls } from './without_nulls.ts'

interface ExtensionRuntimeOptions {
  readonly chromium: Chromium
  readonly channels: Channels
  readonly askCore: AskExtensions
  /** Where the small extensions of our own are written. */
  readonly folder: string
  /** One of them has ended the window again and again. */
  readonly isStopped: boolean
}

type Running = ReadonlyMap<string, RunningExtension>
type DueEvent = readonly [event: string, values: readonly unknown[]]

/** What has been kept for an extension since it was loaded last. */
const versionKept = 'version'
const actionKept = 'action'
interface KeptAction {
  readonly version: string
  readonly changes: KeptActionChanges
}
const longestBeginningMs = 20_000
const firstPatienceMs = 10_000
const longestPatienceMs = 160_000
const mostIssues = 100
const stoppedReason =
  'An extension has tried to close the browser more than once, so none of them runs until the next start'
const longestName = 100
const workerFailed = 'worker_failed'
/** We ask for ourselves. */
const nobody = { id: '', url: '', permissions: [], origins: [], isAllowedInPrivate: false }

/** Runs the installed extensions: Chromium has their workers and pages, our page views their scripts. */
export class ExtensionRuntime {
  readonly scripts: ContentScripts
  readonly files = new FilesForPages(() => this.running())
  readonly views = new Set<ViewContentScripts>()
  readonly activeTabs = new ActiveTabs()
  readonly storageAnswers = new StorageAnswers()
  readonly channels: Channels
  readonly #options: ExtensionRuntimeOptions
  readonly #window: WindowQuestions
  readonly #ownRequestCookies: OwnRequestCookies
  #running: Promise<Running> | undefined
  #link: Promise<ExtensionLink> | undefined
  #refreshing: Promise<unknown> = Promise.resolve()
  readonly #firstRefresh = Promise.withResolvers<void>()
  #isStopped: boolean
  /** By id, with the folder. Others that the engine knows are switched off. */
  readonly #loaded = new Map<string, string>()
  /** That the engine knows of, by id. */
  readonly #rights = new Map<string, string>()
  readonly #known = new Set<string>()
  readonly #due = new Map<string, DueEvent[]>()
  /** Until the worker has been heard after it was loaded. */
  readonly #beginnings = new Map<string, PromiseWithResolvers<void>>()
  readonly #heard = new Map<string, Set<string>>()
  readonly #kept = new Map<string, RunningExtension['kept']>()
  readonly #issues = new Map<string, WebExtensionIssue[]>()
  readonly #startListeners: ((extension: RunningExtension) => void)[] = []
  readonly #endListeners: ((id: string) => void)[] = []
  readonly #families: ReadonlyMap<string, ReturnType<HostFamily>>

  constructor(options: ExtensionRuntimeOptions) {
    this.#options = options
    this.#isStopped = options.isStopped
    this.channels = options.channels
    this.#families = new Map(Object.entries(hostFamilies).map(([name, family]) => [name, family(this)]))
    this.#window = new WindowQuestions(options.channels)
    this.#ownRequestCookies = new OwnRequestCookies(options.chromium, () => this.pageWithCookies(false))
    this.scripts = new ContentScripts(() => this.running())
    const { channels } = options
    channels.serve(extensionRuntime.refresh, () => this.refresh())
    channels.serve(extensionRuntime.forget, (id) =>
      this.#inTurn(async () => {
        const page = this.#kept.get(id)?.[uninstallPageKept] as string | undefined
        await this.#forget(id)
        return page
      }),
    )
    channels.serve(extensionRuntime.issues, (id) => this.#issues.get(id) ?? [])
    channels.serve(extensionRuntime.isOpened, async ({ url: address, page, isPrivate }) => {
      const url = URL.parse(address)
      const extension = (await this.running()).get(url?.host ?? '')
      if (!url || !extension || (isPrivate && !extension.isAllowedInPrivate)) return false
      return isOpened(extension, url, URL.parse(page))
    })
    channels.serve(extensionRuntime.keepAction, async ({ id, changes }) => {
      const extension = (await this.running()).get(id)
      if (extension) await this.keep(extension, actionKept, { version: extension.version, changes })
    })
    channels.serve(extensionRuntime.keptActions, async () => {
      const found = [...(await this.running()).values()].flatMap(({ id, version, kept }) => {
        const action = kept[actionKept] as KeptAction | undefined
        // A new version sets its button itself.
        return action?.version === version ? [[id, action.changes] as const] : []
      })
      return Object.fromEntries(found)
    })
    channels.serve(extensionRuntime.usedIn, async ({ id, viewId }) => {
      const view = [...this.views].find((each) => each.id === viewId)
      const extension = (await this.running()).get(id)
      if (view && extension?.permissions.includes('activeTab'))
        this.activeTabs.grant(id, viewId, view.address)
    })
    channels.serve(extensionRuntime.tell, ({ event, values, ids }) => this.tell(event, values, ids))
  }

  /** Pages need to know them before the engine has loaded any. */
  running(): Promise<Running> {
    if (this.#isStopped) return Promise.resolve(new Map())
    this.#running ??= this.#options.askCore('enabledExtensions', undefined).then(
      (list) => new Map(list.map((extension) => [extension.id, this.#withKept(extension)])),
      // A core that has stopped has none.
      () => new Map(),
    )
    return this.#running
  }

  /** Who still holds what was read earlier sees later changes as well. */
  #withKept(extension: RunningExtension): RunningExtension {
    const kept = this.#kept.get(extension.id) ?? extension.kept
    this.#kept.set(extension.id, kept)
    return { ...extension, kept }
  }

  refresh(): Promise<readonly { readonly id: string; readonly reason: string }[]> {
    return this.#inTurn(async () => {
      this.#running = undefined
      const running = await this.running()
      for (const id of this.#loaded.keys())
        if (!running.has(id)) {
          this.#loaded.delete(id)
          for (const listener of this.#endListeners) listener(id)
          await (await this.#link)?.setEnabled(id, false)
        }
      const refused: { id: string; reason: string }[] = []
      const refuse = (id: string, code: string, reason: string) => {
        refused.push({ id, reason })
        this.#noteFailure(id, 'installation', code, reason)
      }
      if (this.#isStopped)
        for (const { id } of await this.#options.askCore('enabledExtensions', undefined))
          refuse(id, allStopped, stoppedReason)
      for (const extension of running.values()) {
        const { id, folder } = extension
        if (this.#loaded.get(id) === folder) {
          if (this.#rights.get(id) !== rightsInEngine(extension)) this.#loadWhenUnused(id)
          continue
        }
        try {
          await this.#load(extension)
        } catch (error) {
          // Behind the name of our question stands what the engine says.
          refuse(id, 'load_refused', (error as Error).message.replace(/^Protocol error \([^)]*\): /, ''))
        }
      }
      return refused
    }).finally(this.#firstRefresh.resolve)
  }

  /** It wants to begin anew. The engine would only end what it was told to load from a folder. */
  reload(caller: Caller): void {
    this.#inTurn(() => this.#load(caller.extension))
      .then(() => this.askWindow(caller, 'host.reloaded', []))
      .catch(ignoreIfGone)
  }

  /** One of them is after our window, and nobody knows which. None runs until the next start. */
  async stopAll(): Promise<void> {
    this.#isStopped = true
    await this.refresh()
  }

  /** What an extension can't do here. The person finds it beside the extension. */
  note(id: string, issue: WebExtensionIssue): void {
    const known = this.#issues.get(id) ?? []
    if (known.length >= mostIssues || known.some((each) => WebExtensionIssue.equal(each, issue))) return
    this.#issues.set(id, [...known, issue])
    this.#options.channels.call(extensionRuntime.onIssue, id)
  }

  /** For families that do something by themselves: when an extension has begun, also a new version of it. */
  onStarted(listener: (extension: RunningExtension) => void): void {
    this.#startListeners.push(listener)
  }

  /** When it is switched off or removed. */
  onEnded(listener: (id: string) => void): void {
    this.#endListeners.push(listener)
  }

  /** Wakes only those that listen. */
  tell(event: string, values: readonly unknown[], ids?: readonly string[]): void {
    for (const view of this.views)
      for (const panel of view.panels())
        if (ids?.includes(panel.extension.id) ?? true) panel.tell(event, values)
    for (const [id, events] of this.#heard)
      if (events.has(event) && this.#loaded.has(id) && (ids?.includes(id) ?? true))
        this.link()
          .then((link) => link.tell(id, { event, values }))
          .catch(ignoreIfGone)
  }

  /** Like `tell`, to those that may know of it. */
  tellThose(
    event: string,
    values: readonly unknown[],
    mayKnow: (extension: RunningExtension) => boolean,
  ): void {
    this.running()
      .then((running) => {
        const ids = [...running.values()].filter(mayKnow).map(({ id }) => id)
        this.tell(event, values, ids)
      })
      .catch(ignoreIfGone)
  }

  /** Cookies can be reached only through a live page that has them. There is none of private ones without a tab. */
  async pageWithCookies(isPrivate: boolean): Promise<CDPSession | undefined> {
    const find = () => [...this.views].find((view) => view.isPrivate === isPrivate)?.session
    if (!find() && !isPrivate) await this.#window.ask('host.openPageForCookies', [], nobody)
    return find()
  }

  link(): Promise<ExtensionLink> {
    this.#link ??= ExtensionLink.open(this.#options.chromium, join(this.#options.folder, 'link'), {
      onAsked: (from, asked) => this.answer(from, asked),
      onConnected: (from, asked, port) => void this.#connect(from, asked, port).catch(() => port.close()),
    }).catch((error) => {
      // Whoever needs it next tries again.
      this.#link = undefined
      throw error
    })
    return this.#link
  }

  /** For its scripts in pages, which are there before the engine has loaded it. */
  async linkTo(id: string): Promise<ExtensionLink> {
    await this.#firstRefresh.promise
    await this.#beginnings.get(id)?.promise
    return this.link()
  }

  /** Remembers something for the extension, over restarts. */
  async keep({ id, kept }: RunningExtension, name: string, value: unknown): Promise<void> {
    ;(kept as Record<string, unknown>)[name] = value
    await this.#options.askCore('keepForExtension', { id, name, value })
  }

  /** An operation that the window answers, or a question of ours about its tabs. */
  askWindow({ extension, url }: Caller, operation: string, values: readonly unknown[]): Promise<unknown> {
    const { id, permissions, origins, isAllowedInPrivate } = extension
    return this.#window.ask(operation, values, { id, url, permissions, origins, isAllowedInPrivate })
  }

  /** Whoever calls it knows that it is this extension. */
  async answer(from: SpeakingExtension, { ask, values }: AskedByExtension): Promise<unknown> {
    const extension = (await this.running()).get(from.id)
    if (!extension) throw new Error('The extension is not installed')
    const { id } = extension
    if (ask === 'started' || ask === 'told') {
      this.#beginnings.get(id)?.resolve()
      // The worker of the version before may still speak while the new one is being loaded.
      if (values[0] !== extension.version) return []
      return ask === 'told' ? this.#dropDue(extension) : (this.#due.get(id) ?? [])
    }
    if (ask === 'listen') return void this.#listen(id, String(values[0]))
    if (ask === 'missing') return this.#noteMissing(id, String(values[0]).slice(0, longestName))
    if (ask === 'failed') return this.#noteFailure(id, 'background', workerFailed, String(values[0]))
    if (ask === 'messagePanels') {
      const panels = [...this.views]
        .flatMap((view) => view.panels())
        .filter((panel) => panel.extension.id === id)
      return firstAnswer(panels, { extension, url: from.url }, values[0])
    }
    if (ask === 'storageWritten') return this.storageAnswers.forget(id)
    if (ask === 'storageChanged') {
      this.storageAnswers.forget(id)
      return this.#hearingStorage(id).length > 0
    }
    if (ask === 'storageValues') {
      for (const document of this.#hearingStorage(id))
        document.ask('storageChanged', values).catch(ignoreIfGone)
      return undefined
    }
    if (ask === 'shareCookies') {
      const url = String(values[0])
      return mayAsk(extension, url) ? this.#ownRequestCookies.share(new URL(url)) : undefined
    }
    if (!isOperation(ask)) throw new Error(`chrome.${ask} is not available in this browser`)
    const [namespace = '', operation = ''] = ask.split('.')
    const permission = apiFamilies[namespace]?.permission
    const hasRight = extension.permissions.some(
      (name) => name === permission || name === `${permission}WithHostAccess`,
    )
    if (permission && !hasRight) throw new Error(`chrome.${ask} needs the permission "${permission}"`)
    const caller = { extension, url: from.url }
    const given = withoutNulls(ask, values)
    const answer = this.#families.get(namespace)?.[operation]
    return answer ? answer(caller, ...given) : this.askWindow(caller, ask, given)
  }

  #hearingStorage(id: string): readonly ExtensionDocument[] {
    return [...this.views].flatMap((view) => view.documentsOf(id)).filter(({ hearsStorage }) => hearsStorage)
  }

  async #connect(from: SpeakingExtension, { ask, values }: AskedByExtension, port: LinkPort): Promise<void> {
    const extension = (await this.running()).get(from.id)
    if (!extension || ask !== 'tabs.connect') return port.close()
    await connectToTab(this, { extension, url: from.url }, values, port)
  }

  async #load(extension: RunningExtension): Promise<void> {
    const { id, folder, version, manifest, kept } = extension
    const link = await this.link()
    await prepareCopy(extension)
    // The engine would still begin the version before, and then end the new one as soon as that has begun.
    await this.#beginnings.get(id)?.promise
    const before = kept[versionKept]
    // The engine says "installed" at each start.
    if (before === undefined) this.#due.set(id, [['runtime.onInstalled', [{ reason: 'install' }]]])
    else if (before !== version)
      this.#due.set(id, [['runtime.onInstalled', [{ reason: 'update', previousVersion: before }]]])
    else if (!this.#known.has(id)) this.#due.set(id, [['runtime.onStartup', []]])
    this.#loaded.set(id, folder)
    this.#rights.set(id, rightsInEngine(extension))
    const beginning = Promise.withResolvers<void>()
    this.#beginnings.set(id, beginning)
    const tooLate = setTimeout(() => {
      this.#noteFailure(id, 'background', workerFailed, 'Its worker has not begun')
      beginning.resolve()
    }, longestBeginningMs)
    tooLate.unref()
    void beginning.promise.then(() => clearTimeout(tooLate))
    try {
      await loadUnpacked(this.#options.chromium, folder)
      if (this.#known.has(id)) await link.setEnabled(id, true)
    } catch (error) {
      this.#loaded.delete(id)
      this.#due.delete(id)
      beginning.resolve()
      throw error
    }
    this.#known.add(id)
    if (this.#due.has(id)) this.#loadUntilTold(id, folder).catch(ignoreIfGone)
    for (const listener of this.#startListeners) listener(extension)
    for (const right of extension.permissions)
      if (!isGivenRight(right) && !isBesides(right, extension)) this.#noteMissing(id, right)
    for (const part of missingPartsOf(manifest))
      if (!isBesides(part, extension)) this.#noteMissing(id, part, `"${part}" of its manifest`)
    if (!hasWorkingPart(manifest)) this.#noteMissing(id, undefined, 'All that it brings', nothingRuns)
  }

  #noteFailure(id: string, stage: 'installation' | 'background', code: string, message: string): void {
    const none = { relatedApi: undefined, impact: undefined, count: undefined }
    this.note(id, { stage, severity: 'failure', code, message, ...none })
  }

  #noteMissing(
    id: string,
    relatedApi: string | undefined,
    what = `chrome.${relatedApi}`,
    code = 'api_unavailable',
  ): void {
    this.note(id, {
      stage: 'api',
      severity: 'unsupported',
      code,
      message: `${what} is not available in this browser`,
      relatedApi,
      impact: 'featureUnavailable',
      count: undefined,
    })
  }

  /** Loading it anew would end the page or worker that has just been given a right. */
  #loadWhenUnused(id: string): void {
    untilUnused(this.#options.chromium, id)
      .then(() =>
        this.#inTurn(async () => {
          const extension = (await this.running()).get(id)
          if (extension && this.#loaded.has(id) && this.#rights.get(id) !== rightsInEngine(extension))
            await this.#load(extension)
        }),
      )
      .catch(ignoreIfGone)
  }

  async #forget(id: string): Promise<void> {
    const folder = join(this.#options.folder, 'forgotten')
    const key = await this.#options.askCore('extensionKey', id)
    if (key === undefined) return
    const session = await this.#options.chromium.target().createCDPSession()
    try {
      if (!this.#known.has(id)) {
        // The engine deletes only the storage of what it knows.
        await mkdir(folder, { recursive: true })
        const manifest = { manifest_version: 3, name: 'Vexlan', version: '1', key }
        await writeFile(join(folder, 'manifest.json'), JSON.stringify(manifest))
        await loadUnpacked(this.#options.chromium, folder)
      }
      await session.send('Extensions.uninstall', { id })
      await this.#ownRequestCookies.clear()
      this.storageAnswers.forget(id)
      for (const listener of this.#endListeners) listener(id)
      const all = [
        this.#issues,
        this.#loaded,
        this.#rights,
        this.#known,
        this.#due,
        this.#beginnings,
        this.#heard,
        this.#kept,
      ]
      for (const known of all) known.delete(id)
    } finally {
      await session.detach()
      await rm(folder, { recursive: true, force: true })
    }
  }

  /** The engine may end a worker that has just begun, and begin another one: only what was told is told. */
  async #dropDue(extension: RunningExtension): Promise<void> {
    const { id, version, kept } = extension
    this.#due.delete(id)
    if (kept[versionKept] !== version) await this.keep(extension, versionKept, version)
  }

  /**
   * The engine may end a worker before it has heard, and then begins it for news only. Or it goes on with the worker of
   * the version before, whose files it has kept.
   */
  async #loadUntilTold(id: string, folder: string): Promise<void> {
    const isDue = () => this.#due.has(id) && this.#loaded.get(id) === folder
    for (let patienceMs = firstPatienceMs; patienceMs <= longestPatienceMs; patienceMs *= 2) {
      await pause(patienceMs, undefined, { ref: false })
      if (!isDue()) return
      await this.#inTurn(async () => {
        if (isDue()) await loadUnpacked(this.#options.chromium, folder)
      })
    }
  }

  #listen(id: string, event: string): void {
    const heard = this.#heard.get(id) ?? new Set()
    this.#heard.set(id, heard.add(event))
  }

  #inTurn<T>(work: () => Promise<T>): Promise<T> {
    const done = this.#refreshing.then(work)
    this.#refreshing = done.catch(() => {})
    return done
  }
}

/** Some things are all that one extension is for, and of another one nobody misses them. */
function isBesides(missing: string, { manifest, permissions }: RunningExtension): boolean {
  if (missing === 'devtools_page') return Boolean(manifest.options_ui ?? manifest.options_page)
  // Blockers filter a little more with it.
  return missing === 'userScripts' && permissions.includes('declarativeNetRequest')
}
