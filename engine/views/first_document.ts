import { setTimeout as pause } from 'node:timers/promises'
import type { Protocol } from 'puppeteer-core'
import { haveSameOwner } from './cookies.ts'
import type { LiveView } from './live_view.ts'

type Request = Protocol.Network.Request

/** A page must not wait for ever for its scripts. */
const patienceMs = 2000
const openerPatienceMs = 500

/**
 * The first document of a window that a page has opened. Until it is there, the engine has no process for it and takes in
 * no scripts: they would come after the page's own, and those that share its world not at all. So where somebody has some
 * for it, its request is refused, which gives the window a process, and made once more.
 */
export class FirstDocument {
  readonly #view: LiveView
  #isAwaited = false
  /** The page that has opened the window may hold on to it. */
  #isReachable = false
  #isOpenerOlder: Promise<unknown> = Promise.resolve(false)

  constructor(view: LiveView) {
    this.#view = view
    view.session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === view.targetId && /^https?:/.test(frame.url)) this.#isAwaited = false
    })
  }

  /** `charset` says in which letters the page is written that has opened the window. */
  await({ isReachable, charset }: { isReachable: boolean; charset: Promise<unknown> }): void {
    this.#isAwaited = true
    this.#isReachable = isReachable
    const late = pause(openerPatienceMs, false, { ref: false })
    const isOlder = charset.then((name) => typeof name === 'string' && name !== 'UTF-8')
    this.#isOpenerOlder = Promise.race([isOlder, late]).catch(() => false)
  }

  /** Also at each step of a way on which servers send it. */
  async isWorthAnotherStart({ url, method }: Request): Promise<boolean> {
    if (!this.#isAwaited || method !== 'GET') return false
    const { installedScripts, contentScripts, openerAddress = '' } = this.#view
    // The engine then keeps the window's own object, and with it what the opener has put there, and begins no scripts.
    if (this.#isReachable && originOf(openerAddress) === originOf(url)) return false
    // It may lead to a file whose name is written so too. Of a first request, the window hears no such letter.
    if (await this.#isOpenerOlder) return true
    const wishes = await Promise.all([installedScripts?.wantsStart(url), contentScripts?.wantsStart(url)])
    return wishes.includes(true)
  }

  async startAgain({ url: address, urlFragment = '', headers }: Request): Promise<void> {
    this.#isAwaited = false
    const { session, loads } = this.#view
    // It answers when there is a process.
    await session.send('Page.enable')
    const url = address + urlFragment
    await this.#register(url)
    const { Referer = '' } = headers
    if (!this.#isReachable && (await isWithinSite(Referer, url)))
      return loads.start({ url, headers: { Referer } })
    // In its own name, the browser would part the window from its opener, and send cookies that a site keeps from links
    // of others.
    loads.expect({ url, headers: Referer ? { Referer } : {} })
    const expression = `location.replace(${JSON.stringify(url)})`
    await session.send('Runtime.evaluate', { expression, userGesture: true })
  }

  /**
   * The same for a load of the browser's own: while a document is on its way, the engine hands scripts to a process that
   * has only begun, and on a busy machine the page's own are there first.
   */
  async prepare(url: string): Promise<void> {
    const { address, openerAddress } = this.#view
    if (openerAddress === undefined && !/^https?:/.test(address)) await this.#register(url)
  }

  /** The engine takes scripts in between two documents only. */
  async #register(url: string): Promise<void> {
    const { installedScripts, contentScripts, keptSession, targetId } = this.#view
    const address = url.replace(/#.*/s, '')
    await Promise.all([
      keptSession?.prepare(url),
      installedScripts?.prepare(url),
      contentScripts?.prepare(targetId, address),
    ])
    const registered = [keptSession, installedScripts, contentScripts].map((each) => each?.untilRegistered())
    await Promise.race([Promise.allSettled(registered), pause(patienceMs, undefined, { ref: false })])
  }
}

async function isWithinSite(page: string, url: string): Promise<boolean> {
  return URL.parse(page)?.protocol === URL.parse(url)?.protocol && haveSameOwner(page, url)
}

function originOf(url: string): string | undefined {
  return URL.parse(url)?.origin
}
