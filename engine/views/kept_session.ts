import { inTime } from '../../host/time_limit.ts'
import type { PageSession } from '../../protocol/page_reports.ts'
import { type PageFrame, pageWorldName } from '../../protocol/page_world.ts'
import type { AskSessions } from '../../protocol/session_storage.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

/** A page must not wait for ever for what it has kept. */
const patienceMs = 2000

/**
 * What pages keep for their tab alone (`sessionStorage`): sign-ins, drafts, baskets. The engine forgets it with the view,
 * so the first document of each site in a tab's new view finds what the last view has left there.
 */
export class ViewKeptSession {
  readonly #view: LiveView
  readonly #tabId: string
  readonly #ask: AskSessions
  /** The sites of which the core has something. */
  readonly #kept: Promise<Set<string>>
  /** Those that have been here since: what they have now is their own doing. */
  readonly #entered = new Set<string>()
  /** The engine's names for the scripts that bring it, by site. */
  readonly #given = new Map<string, Promise<string | undefined>>()
  /** Of what has been stored last. */
  #stored = { origin: '', digest: '' }

  constructor(view: LiveView, tabId: string, ask: AskSessions) {
    this.#view = view
    this.#tabId = tabId
    this.#ask = ask
    this.#kept = this.#begin()
    view.session.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      // Documents from a service worker are never held, so it must be ready by then.
      if (frameId === view.targetId && !/sameDocument/i.test(navigationType)) void this.prepare(url)
    })
    view.session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === view.targetId && !frame.unreachableUrl) this.#enter(originOf(frame.url))
    })
  }

  /** On a busy machine, what is given only while a page is on its way may come after its own scripts. */
  async #begin(): Promise<Set<string>> {
    const sites = await this.#ask('list', this.#tabId).catch(() => [])
    for (const { origin, items } of sites) if (items !== null) this.#give(origin, items)
    return new Set(sites.map(({ origin }) => origin))
  }

  /** To be called while the document's answer is held. */
  async prepare(address: string): Promise<void> {
    await inTime(patienceMs, this.#prepare(originOf(address)).catch(ignoreIfGone))
  }

  async #prepare(origin: string): Promise<void> {
    const isKept = (await this.#kept).has(origin)
    if (!isKept || this.#given.has(origin) || this.#entered.has(origin)) return
    const items = await this.#ask('read', { tabId: this.#tabId, origin })
    if (items !== undefined) this.#give(origin, items)
  }

  /** As with the scripts of extensions. */
  async untilRegistered(): Promise<void> {
    await Promise.all(this.#given.values())
  }

  async receive({ origin }: PageFrame, { items, digest }: PageSession): Promise<void> {
    const kept = await this.#kept
    if (items === undefined && !kept.has(origin)) return
    if (items === undefined) kept.delete(origin)
    else kept.add(origin)
    this.#stored = { origin, digest: digest ?? '' }
    await this.#ask('store', { tabId: this.#tabId, origin, items })
  }

  knows({ origin }: PageFrame, digest: unknown): boolean {
    return this.#stored.origin === origin && this.#stored.digest === digest
  }

  #give(origin: string, items: string): void {
    if (this.#given.has(origin) || this.#entered.has(origin)) return
    const source = `if (window === top && origin === ${JSON.stringify(origin)} && sessionStorage.length === 0) {
const items = JSON.parse(${JSON.stringify(items)})
for (let index = 0; index < items.length; index += 2) sessionStorage.setItem(items[index], items[index + 1])
}`
    // Nobody waits for the answer: the engine takes it in before it goes on with the page.
    const added = this.#view.session.send('Page.addScriptToEvaluateOnNewDocument', {
      source,
      worldName: pageWorldName,
    })
    this.#given.set(
      origin,
      added.then(
        ({ identifier }) => identifier,
        () => undefined,
      ),
    )
  }

  /** Whoever ends their session there must not find it again. */
  #enter(origin: string): void {
    this.#entered.add(origin)
    const given = this.#given.get(origin)
    this.#given.delete(origin)
    void given?.then((identifier) => {
      if (identifier === undefined) return
      this.#view.session.send('Page.removeScriptToEvaluateOnNewDocument', { identifier }).catch(ignoreIfGone)
    })
  }
}

function originOf(address: string): string {
  return URL.parse(address)?.origin ?? 'null'
}
