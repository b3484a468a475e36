import { atom } from 'jotai'
import type { DownloadItem, DownloadKind, DownloadSummary } from '../../../protocol/downloads.ts'
import type { OperationResult } from '../../core_bridge/runtime/repository_support.ts'
import { store } from '../../platform/store.ts'
import { browserDownloadService, type DownloadFilter } from './download_service.ts'

export interface BrowserDownloadManagerState {
  /** `failed` means that nothing could be read at all. */
  readonly phase: 'loading' | 'loaded' | 'failed'
  /** As many as were scrolled to, and those that the person looks for. */
  readonly items: readonly DownloadItem[]
  readonly summary: DownloadSummary
  readonly tab: 'all' | 'active' | 'categories'
  /** Chosen among the categories. */
  readonly kind: DownloadKind | undefined
  readonly searchQuery: string
}

const pageLength = 100
const readAgainMs = 2000

const stateProvider = atom<BrowserDownloadManagerState>({
  phase: 'loading',
  items: [],
  summary: { kinds: [], newestCompleted: undefined, hasEnded: false },
  tab: 'all',
  kind: undefined,
  searchQuery: '',
})
/** Tab and search outlast the page that shows them. While somebody looks and something runs, it is read again and again. */
export const browserDownloadManagerProvider = atom(
  (get) => get(stateProvider),
  () => watch(),
)
browserDownloadManagerProvider.onMount = (begin) => begin()

let isWatched = false
let listedCount = pageLength
let hasMore = false
let latestReading = 0
let timer: ReturnType<typeof setTimeout> | undefined

function watch(): () => void {
  isWatched = true
  const readOrRest = () => (document.hidden ? clearTimeout(timer) : void refreshDownloads())
  document.addEventListener('visibilitychange', readOrRest)
  readOrRest()
  return () => {
    isWatched = false
    listedCount = pageLength
    store.set(stateProvider, { ...store.get(stateProvider), kind: undefined })
    clearTimeout(timer)
    document.removeEventListener('visibilitychange', readOrRest)
  }
}

/** Of several readings the newest counts. */
export async function refreshDownloads(): Promise<void> {
  if (!isWatched) return
  clearTimeout(timer)
  const reading = ++latestReading
  const { searchQuery, tab, kind } = store.get(stateProvider)
  const words = searchQuery.trim()
  const [read, summary] = await Promise.all([
    readDownloads({ words, kind: tab === 'categories' ? kind : undefined }),
    browserDownloadService.summarizeDownloads(words),
  ])
  if (reading !== latestReading) return
  const state = store.get(stateProvider)
  if (read.outcome === 'success' && summary.outcome === 'success')
    store.set(stateProvider, { ...state, phase: 'loaded', items: read.value, summary: summary.value })
  else if (state.phase === 'loading') store.set(stateProvider, { ...state, phase: 'failed' })
  const isRunning = store
    .get(stateProvider)
    .items.some(({ state }) => state === 'inProgress' || state === 'queued')
  if (isRunning && isWatched && !document.hidden) timer = setTimeout(refreshDownloads, readAgainMs)
}

/** The newest, and whatever older ones the person looks for. */
async function readDownloads(filter: DownloadFilter): Promise<OperationResult<readonly DownloadItem[]>> {
  const limit = listedCount
  const newest = await browserDownloadService.listDownloads(limit)
  if (newest.outcome !== 'success') return newest
  hasMore = newest.value.length === limit
  if (!hasMore || (!filter.words && !filter.kind)) return newest
  const found = await browserDownloadService.listDownloads(limit, filter)
  if (found.outcome !== 'success') return found
  hasMore = found.value.length === limit
  const known = new Set(newest.value.map(({ id }) => id))
  return { ...newest, value: [...newest.value, ...found.value.filter(({ id }) => !known.has(id))] }
}

/** The end of the list comes in sight. */
export function listMoreDownloads(): void {
  if (!hasMore) return
  hasMore = false
  listedCount += pageLength
  void refreshDownloads()
}

export function showDownloadTab(tab: BrowserDownloadManagerState['tab']): void {
  store.set(stateProvider, { ...store.get(stateProvider), tab })
  void refreshDownloads()
}

export function showDownloadKind(kind: DownloadKind | undefined): void {
  store.set(stateProvider, { ...store.get(stateProvider), kind })
  void refreshDownloads()
}

export function searchDownloads(query: string): void {
  store.set(stateProvider, { ...store.get(stateProvider), searchQuery: query })
  void refreshDownloads()
}

/** The list shows what came of it, whether it has worked or not. */
export async function changeDownload<T>(change: Promise<OperationResult<T>>): Promise<OperationResult<T>> {
  const result = await change
  await refreshDownloads()
  return result
}
