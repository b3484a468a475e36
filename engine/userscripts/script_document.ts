import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pageViewEvents, pageViewQuestions } from '../../protocol/page_views.ts'
import { isOwnNetwork } from '../../protocol/provider_address.ts'
import {
  isNamedBy,
  type UserScriptRights,
  type UserScriptRun,
  type UserScriptValueChanges,
} from '../../protocol/user_script_runs.ts'
import {
  type UserScriptCommand,
  type UserScriptEvent,
  userScriptCommands,
} from '../../protocol/user_script_world.ts'
import { ignoreIfGone } from '../views/ignore_if_gone.ts'
import type { LiveView } from '../views/live_view.ts'
import { linkName } from '../views/page_world.ts'
import { formatFailure, notDeclared, stateFailure, unsupported } from './failures.ts'
import {
  type CookieWish,
  cookieUrl,
  deleteScriptCookie,
  listCookies,
  setScriptCookie,
} from './script_cookies.ts'
import { headersOf, runScriptRequest, type ScriptRequest } from './script_requests.ts'
import { errorForAuthor } from './script_text.ts'
import type { UserScripts } from './user_scripts.ts'
import type { ViewUserScripts } from './view_user_scripts.ts'

/** A script in a document, with the world that is its own there. */
export interface LiveScript {
  readonly run: UserScriptRun
  /** Of the function by which this script speaks, and no other. */
  readonly postName: string
  readonly context: Promise<number>
  /** Whether the script's styles are switched off. */
  isOff?: boolean
}

interface Message {
  readonly name: string
  readonly value?: unknown
  readonly question?: number
}

const bothForms = (name: string, newer = name) => [`GM_${name}`, `GM.${newer}`]
const cookie = bothForms('cookie')

/** Any one of them is enough. */
const neededGrants: Partial<Record<UserScriptCommand, readonly string[]>> = {
  SetValues: ['setValue', 'deleteValue', 'setValues', 'deleteValues'].flatMap((name) => bothForms(name)),
  CookieList: cookie,
  CookieSet: cookie,
  CookieDelete: cookie,
  TabOpen: bothForms('openInTab'),
  TabFocus: ['window.focus'],
  SetClipboard: bothForms('setClipboard'),
  RegisterMenu: bothForms('registerMenuCommand'),
  UnregisterMenu: bothForms('unregisterMenuCommand'),
}

function grantsFor(command: UserScriptCommand, data: unknown): readonly string[] | undefined {
  if (command === 'TabClose') return data === null ? ['window.close'] : bothForms('openInTab')
  if (command !== 'HttpRequest') return neededGrants[command]
  const isDownload = (data as ScriptRequest).fileName !== undefined
  return isDownload ? bothForms('download') : bothForms('xmlhttpRequest', 'xmlHttpRequest')
}

/** An address may be the whole file. */
const longestShownUrl = 200

interface DocumentOptions {
  readonly id: string
  readonly url: string
  readonly view: LiveView
  readonly owner: ViewUserScripts
  readonly shared: UserScripts
}

/** Serves the scripts of one document. Who speaks, the engine says; what they may do, the core. */
export class ScriptDocument {
  readonly id: string
  readonly scripts: LiveScript[] = []
  readonly #options: DocumentOptions
  readonly #requests = new Map<string, AbortController>()
  #commands: Promise<unknown> = Promise.resolve()
  #isEnded = false

  constructor(options: DocumentOptions) {
    this.id = options.id
    this.#options = options
  }

  end(): void {
    this.#isEnded = true
    for (const request of this.#requests.values()) request.abort()
    this.#news('', 'Ended', null)
  }

  async tell(scriptId: string, event: UserScriptEvent, data: unknown): Promise<void> {
    const script = this.scripts.find(({ run }) => run.id === scriptId)
    if (script) await this.#tellScript(script, event, data)
  }

  async #tellScript(script: LiveScript, event: UserScriptEvent, data: unknown): Promise<void> {
    if (this.#isEnded) return
    const expression = `${linkName}.answer('event', ${JSON.stringify({ event, data })})`
    const contextId = await script.context
    // The person has chosen it, so the script may do what pages may only do then.
    const userGesture = event === 'MenuInvoked'
    await this.#options.view.session.send('Runtime.evaluate', { expression, contextId, userGesture })
  }

  /** Answers whether the script is here. */
  async switchStyles({ id, code }: UserScriptRun, areOn: boolean): Promise<boolean> {
    const script = this.scripts.find(({ run }) => run.id === id && run.code === code)
    if (!script) return false
    script.isOff = !areOn
    await this.#tellScript(script, 'StylesSwitched', areOn)
    return true
  }

  async receive(postName: string, contextId: number, payload: string): Promise<void> {
    const script = this.scripts.find((each) => each.postName === postName)
    if (!script || (await script.context.catch(() => undefined)) !== contextId) return
    const { name, value = null, question } = JSON.parse(payload) as Message
    const reply = (...answer: unknown[]) => {
      if (question === undefined) return
      const expression = `${linkName}.reply(${JSON.stringify([question, ...answer]).slice(1, -1)})`
      this.#options.view.session.send('Runtime.evaluate', { expression, contextId }).catch(ignoreIfGone)
    }
    await this.#runInTurn(script.run, name, value).then(
      (answer) => reply(answer ?? null),
      (error: Error) => reply(null, error.message),
    )
  }

  /** What a script says when its page goes. */
  async receiveLast(run: UserScriptRun, payload: string): Promise<void> {
    const { name, value = null } = JSON.parse(payload) as Message
    await this.#runInTurn(run, name, value)
  }

  #runInTurn(run: UserScriptRun, name: string, value: unknown): Promise<unknown> {
    const command = this.#commands.then(() => this.#run(run, name, value))
    this.#commands = command.catch(() => {})
    return command
  }

  async #run(run: UserScriptRun, name: string, data: unknown): Promise<unknown> {
    const { id, runAt } = run
    // What a script keeps as its page goes is kept.
    if (this.#isEnded && name !== 'SetValues') throw new Error('Userscript document has ended')
    const command = userScriptCommands.find((each) => each === name)
    if (!command) throw formatFailure(`Unknown userscript host command: ${name}`)
    const { view, url: pageUrl, owner, shared } = this.#options
    if (command === 'Ran') {
      const { error } = data as { error: string | null }
      return this.#news(id, command, {
        runAt,
        error: error && errorForAuthor(error, run),
      })
    }
    if (command === 'Late') return owner.runApart(run)
    const wish = data as CookieWish
    const isOfCookies = command.startsWith('Cookie')
    const url = isOfCookies ? cookieUrl(wish, view.address || pageUrl, command === 'CookieList') : undefined
    const rights = await this.#rightsFor(id, command, data, url)
    switch (command) {
      case 'SetValues':
        return shared.changeValues(owner, id, data as UserScriptValueChanges)
      case 'HttpRequest':
        return this.#request(id, data as ScriptRequest, rights)
      case 'AbortRequest':
        return this.#requests.get(`${id}:${data}`)?.abort()
      case 'CookieList':
        return listCookies(view, wish, url as string, rights)
      case 'CookieSet':
        return setScriptCookie(view, wish, url as string)
      case 'CookieDelete':
        return deleteScriptCookie(view, wish, url as string)
      case 'Notification':
      case 'RemoveNotification':
        return undefined
      case 'TabOpen': {
        const { key, data: tab } = data as { key: number; data: { url: string; active: boolean } }
        return this.#askWindow(id, command, { key, ...tab, url: new URL(tab.url, pageUrl).href })
      }
      default:
        return this.#askWindow(id, command, data)
    }
  }

  async #rightsFor(
    id: string,
    command: UserScriptCommand,
    data: unknown,
    url: string | undefined,
  ): Promise<UserScriptRights> {
    const needed = grantsFor(command, data)
    if (!needed) return { grant: [], connect: [] }
    const rights = await this.#options.shared.askCore('rightsOf', { id, url })
    const isGranted = !rights.grant.includes('none') && needed.some((name) => rights.grant.includes(name))
    if (!isGranted) throw stateFailure(`Required userscript grant: ${needed.join(' / ')}`)
    return rights
  }

  #request(scriptId: string, request: ScriptRequest, rights: UserScriptRights): void {
    const key = `${scriptId}:${request.id}`
    if (this.#requests.has(key)) throw stateFailure(`GM request already active: ${request.id}`)
    const abort = new AbortController()
    const { view, url: pageUrl } = this.#options
    const emit = (event: unknown) => this.tell(scriptId, 'HttpRequested', event).catch(ignoreIfGone)
    const running =
      request.fileName === undefined
        ? runScriptRequest(request, { view, pageUrl, rights, abort: abort.signal, emit })
        : this.#download(scriptId, request, rights, abort.signal)
    this.#requests.set(key, abort)
    void running.catch(ignoreIfGone).finally(() => this.#requests.delete(key))
  }

  /** The window has the person's downloads, and tells the script of this one by itself. */
  async #download(
    scriptId: string,
    request: ScriptRequest,
    { connect }: UserScriptRights,
    abort: AbortSignal,
  ): Promise<void> {
    const { view, url: pageUrl } = this.#options
    const { id, fileName, timeout, anonymous } = request
    if (/^(blob|data):/i.test(request.url)) return this.#saveGiven(scriptId, request)
    const url = URL.parse(request.url, pageUrl)?.href ?? request.url
    const { hostname = '' } = URL.parse(url) ?? {}
    // Any public file may be saved. What is on the person's own network has to be named, or be the page's own.
    const localHosts = [
      new URL(pageUrl).hostname,
      ...connect.filter((rule) => rule !== '*' && rule !== 'self'),
    ]
    let refusal: Error | undefined
    if (!/^https?:/.test(url)) refusal = unsupported(`GM_download supports HTTP and HTTPS URLs: ${url}`)
    else if ((request.method ?? 'GET').toUpperCase() !== 'GET' || request.bodyBase64 !== undefined)
      refusal = unsupported('GM_download supports GET requests without a body')
    else if (isOwnNetwork(hostname) && !localHosts.some((rule) => isNamedBy(rule, hostname)))
      refusal = notDeclared(hostname)
    const { 'user-agent': _, accept: __, ...headers } = headersOf(request, view.settings.userAgent)
    abort.addEventListener('abort', () => this.#news(scriptId, 'AbortDownload', id))
    const wish = { id, url, fileName, timeout, anonymous, headers, localHosts, refusal: refusal?.message }
    await this.#askWindow(scriptId, 'Download', wish)
  }

  /** What the script has made itself, or its page. */
  async #saveGiven(scriptId: string, { id, url, fileName, bodyBase64 }: ScriptRequest): Promise<void> {
    const folder = await mkdtemp(join(tmpdir(), 'vexlan-'))
    const file = join(folder, 'given')
    try {
      const wish = { id, url: url.slice(0, longestShownUrl), fileName, headers: {}, localHosts: [] }
      try {
        const content =
          bodyBase64 === undefined
            ? new Uint8Array(await (await fetch(url)).arrayBuffer())
            : Buffer.from(bodyBase64, 'base64')
        await writeFile(file, content, { mode: 0o600 })
      } catch (error) {
        await this.#askWindow(scriptId, 'Download', { ...wish, refusal: (error as Error).message })
        return
      }
      await this.#askWindow(scriptId, 'Download', { ...wish, file })
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
  }

  #message(scriptId: string, command: string, data: unknown) {
    const { view, url } = this.#options
    const frame = { frameId: view.targetId, isMainFrame: true, url, origin: new URL(url).origin }
    return { ...frame, name: 'userScript', value: { documentId: this.id, scriptId, command, data } }
  }

  #askWindow(scriptId: string, command: string, data: unknown): Promise<unknown> {
    return this.#options.view.ask(pageViewQuestions.pageAsk, this.#message(scriptId, command, data))
  }

  #news(scriptId: string, command: string, data: unknown): void {
    this.#options.view.tell(pageViewEvents.pageMessage, { message: this.#message(scriptId, command, data) })
  }
}
