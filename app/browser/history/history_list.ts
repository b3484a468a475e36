import { atom } from 'jotai'
import * as calls from '../../../protocol/history.ts'
import { Handle } from '../../../protocol/wire/wire.ts'
import { type OperationResult, runRepositoryAction } from '../../core_bridge/runtime/repository_support.ts'
import { runWorkspaceAction } from '../../core_bridge/workspace/workspace_action.ts'
import { store } from '../../platform/store.ts'
import { forgetBlockedTrackers } from '../../settings/preferences/privacy_report.ts'
import { clearWebEngineCache } from '../../webview/engine_cache.ts'
import { clearSiteData } from '../../webview/site_data.ts'
import { storedNavigationsProvider } from '../tabs/stored_history.ts'
import { type HistoryVisitGroup, startOfDay } from './history_days.ts'

/** One visit. */
export interface BrowserHistoryEntry {
  readonly id: string
  readonly url: string
  readonly title: string
  readonly visitedAtMs: number
}

export interface BrowserHistoryState {
  /** `failed` when what was asked for can't be shown; a list that is there already stays. */
  readonly phase: 'loading' | 'loaded' | 'failed'
  /** The newest first. */
  readonly entries: readonly BrowserHistoryEntry[]
  readonly hasMore: boolean
  /** What the entries were searched for. */
  readonly query: string
}

const history = Handle.standing('BrowserHistory')
const pageSize = 50

const ownChangesProvider = atom(0)
/** Changes whenever the history may have become another. */
const changesProvider = atom((get) => get(ownChangesProvider) + get(storedNavigationsProvider))

/** For whoever has changed the history past this folder: every list on a screen reads again what it shows. */
export function refreshHistory(): void {
  store.set(ownChangesProvider, (count) => count + 1)
}

/** The history as one screen shows it: searched, and as far back as somebody has looked. */
export class HistoryList {
  readonly #state = atom<BrowserHistoryState>({ phase: 'loading', entries: [], hasMore: false, query: '' })
  readonly provider = atom(
    (get) => get(this.#state),
    () => {},
  )
  /** What is searched for, also while the answer is still to come. */
  #query = ''
  /** Only the answer to the latest question counts. */
  #asked = 0
  /** The count of changes at that time. */
  #askedAt: number | undefined
  #isRefreshing = false
  #isHeld = false
  /** Whoever has just come to the list aims at no row yet. */
  #isAskedFor = false
  #hasWaiting = false

  constructor() {
    this.provider.onMount = () => {
      if (this.#askedAt === undefined) void this.search('')
      else if (this.#askedAt !== store.get(changesProvider) || this.state.phase === 'failed') {
        this.reload()
      }
      return store.sub(changesProvider, () => void this.#refresh())
    }
  }

  get state(): BrowserHistoryState {
    return store.get(this.#state)
  }

  search(query: string): Promise<void> {
    this.#query = query.trim()
    return this.#read(this.#query, pageSize)
  }

  reload(): void {
    this.#isAskedFor = true
    void this.#refresh()
  }

  /** Until `release`, no row moves away under a pointer: visits that come wait. */
  hold(): void {
    this.#isHeld = true
  }

  release(): void {
    this.#isHeld = false
    if (this.#hasWaiting) void this.#refresh()
    this.#hasWaiting = false
  }

  loadMore(): Promise<void> {
    const { query, entries } = this.state
    return this.#read(query, entries.length + pageSize, entries)
  }

  /** As much as was loaded, for the same search. Of many changes at once it reads only the last. */
  async #refresh(): Promise<void> {
    if (this.#isRefreshing) return
    this.#isRefreshing = true
    await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 200 }))
    this.#isRefreshing = false
    const query = this.#query
    const { entries } = this.state
    const isAnswered = query === this.state.query
    const count = Math.max(isAnswered ? entries.length : 0, pageSize)
    const isAskedFor = this.#isAskedFor
    this.#isAskedFor = false
    if (this.#isHeld && isAnswered && !isAskedFor && entries.length > 0) await this.#readInPlace(query, count)
    else await this.#read(query, count)
  }

  async #read(query: string, count: number, known: readonly BrowserHistoryEntry[] = []): Promise<void> {
    // One entry more than is shown tells whether there are others.
    const limit = count - known.length + 1
    const read = await this.#ask(query, known.length, limit)
    if (!read) return
    // A visit that came meanwhile has moved the others back.
    const ids = new Set(known.map(({ id }) => id))
    const entries = [...known, ...read.filter(({ id }) => !ids.has(id))]
    this.#show(query, entries.slice(0, count), read.length === limit)
  }

  /** What has gone goes, titles come, and whatever else is new has to wait. */
  async #readInPlace(query: string, count: number): Promise<void> {
    const limit = count + pageSize
    const read = await this.#ask(query, 0, limit)
    if (!read) return
    const { entries: shown } = this.state
    const readById = new Map(read.map((entry) => [entry.id, entry]))
    const staying = shown.flatMap((entry) => {
      const now = readById.get(entry.id)
      return now ? [{ ...entry, title: now.url === entry.url ? now.title : entry.title }] : []
    })
    const last = staying.at(-1)
    const behind = read.slice(last ? read.findIndex(({ id }) => id === last.id) + 1 : 0)
    const ids = new Set(staying.map(({ id }) => id))
    const entries = [...staying, ...behind.filter(({ id }) => !ids.has(id))]
    this.#hasWaiting = true
    this.#show(query, entries.slice(0, count), entries.length > count || read.length === limit)
  }

  /** Nothing when the answer no longer counts, or when it is a failure, which is then shown. */
  async #ask(
    query: string,
    offset: number,
    limit: number,
  ): Promise<readonly BrowserHistoryEntry[] | undefined> {
    const question = ++this.#asked
    this.#askedAt = store.get(changesProvider)
    const result = await readHistory(query, offset, limit)
    if (question !== this.#asked || result.outcome === 'authHandled') return undefined
    if (result.outcome === 'success') return result.value.map(entryOf)
    const isShown = this.state.phase === 'loaded' && this.state.query === query
    if (!isShown) store.set(this.#state, { phase: 'failed', entries: [], hasMore: false, query })
    return undefined
  }

  #show(query: string, entries: readonly BrowserHistoryEntry[], hasMore: boolean): void {
    store.set(this.#state, { phase: 'loaded', entries, hasMore, query })
  }
}

function readHistory(
  query: string,
  offset: number,
  limit: number,
): Promise<OperationResult<readonly calls.NativeHistoryEntry[]>> {
  const page = { history, offset, limit }
  return query === ''
    ? runWorkspaceAction('history.getHistory', calls.getBrowserHistory, () => page)
    : runWorkspaceAction('history.searchHistory', calls.searchHistoryPage, () => ({ ...page, query }))
}

function entryOf({ id, url, title, visitedAt }: calls.NativeHistoryEntry): BrowserHistoryEntry {
  return { id, url, title, visitedAtMs: Math.floor(visitedAt.value / 1000) }
}

/** The addresses whose visits somebody has deleted. */
type ForgottenAddresses = 'all' | ReadonlySet<string>
const forgettingListeners: ((addresses: ForgottenAddresses) => void)[] = []

/** Tells whatever else shows which pages were read. */
export function onHistoryForgotten(listener: (addresses: ForgottenAddresses) => void): void {
  forgettingListeners.push(listener)
}

function tellForgotten(addresses: ForgottenAddresses): void {
  for (const listener of forgettingListeners) listener(addresses)
}

/** All visits of that address on that day, also those that no list has loaded. */
export async function deleteVisits({ newest }: HistoryVisitGroup): Promise<OperationResult<void>> {
  const day = new Date(newest.visitedAtMs)
  const deleted = await runWorkspaceAction('history.deleteEntry', calls.deleteHistoryVisits, () => ({
    history,
    url: newest.url,
    fromMs: startOfDay(day).getTime(),
    untilMs: startOfDay(day, 1).getTime(),
  }))
  refreshHistory()
  if (deleted.outcome !== 'success') return deleted
  tellForgotten(new Set([newest.url]))
  return runRepositoryAction('history.clearEngineCache', clearCacheOnce)
}

let cacheClearing: { readonly done: Promise<void>; isWantedAgain: boolean } | undefined

/** The engine can't forget a single site. Whoever deletes one page after the other waits for two clearings at most. */
function clearCacheOnce(): Promise<void> {
  if (cacheClearing) cacheClearing.isWantedAgain = true
  cacheClearing ??= { done: clearWhileWanted(), isWantedAgain: false }
  return cacheClearing.done
}

async function clearWhileWanted(): Promise<void> {
  try {
    do {
      if (cacheClearing) cacheClearing.isWantedAgain = false
      await clearWebEngineCache()
    } while (cacheClearing?.isWantedAgain)
  } finally {
    cacheClearing = undefined
  }
}

async function addressesIn(range: calls.HistoryClearRange): Promise<ForgottenAddresses> {
  if (range === 'all') return 'all'
  const addresses = new Set<string>()
  const sinceMs = Date.now() - calls.historyClearRangeMs[range]
  for (let offset = 0, atOnce = 500; ; offset += atOnce) {
    const visits = await readHistory('', offset, atOnce)
    if (visits.outcome !== 'success') return 'all'
    const inRange = visits.value.map(entryOf).filter(({ visitedAtMs }) => visitedAtMs >= sinceMs)
    for (const { url } of inRange) addresses.add(url)
    if (inRange.length < atOnce) return addresses
  }
}

export type { HistoryClearRange } from '../../../protocol/history.ts'

/** The engine's cache names the pages too. Nobody is signed out, unless what sites have stored goes as well. */
export async function clearHistory(
  timeRange: calls.HistoryClearRange,
  { withSites = false } = {},
): Promise<OperationResult<void>> {
  const addresses = await addressesIn(timeRange)
  const cleared = await runWorkspaceAction('history.clearHistory', calls.clearBrowserData, () => ({
    history,
    timeRange,
    categories: ['history'],
  }))
  refreshHistory()
  if (cleared.outcome !== 'success') return cleared
  tellForgotten(addresses)
  const sinceMs = Date.now() - calls.historyClearRangeMs[timeRange]
  return runRepositoryAction('history.clearEngineCache', async () => {
    const sites = withSites && clearSiteData(Math.max(sinceMs, 0))
    await Promise.all([clearWebEngineCache(), forgetBlockedTrackers(sinceMs), sites])
  })
}
