import { atom } from 'jotai'
import type { DownloadItem } from '../../../protocol/downloads.ts'
import type { OperationResult } from '../../core_bridge/runtime/repository_support.ts'
import { store } from '../../platform/store.ts'
import { browserDownloadService } from './download_service.ts'

export interface BrowserDownloadManagerState {
  /** `failed` means that nothing could be read at all. */
  readonly phase: 'loading' | 'loaded' | 'failed'
  readonly items: readonly DownloadItem[]
  readonly tab: 'all' | 'active' | 'categories'
  readonly searchQuery: string
}

const listedCount = 100
const foundCount = 1000
const readAgainMs = 2000

const stateProvider = atom<BrowserDownloadManagerState>({
  phase: 'loading',
  items: [],
  tab: 'all',
  searchQuery: '',
})
/** Tab and search outlast the page that shows them. While somebody looks and something runs, it is read again and again. */
export const browserDownloadManagerProvider = atom(
  (get) => get(stateProvider),
  () => watch(),
)
browserDownloadManagerProvider.onMount = (begin) => begin()

let isWatched = false
let latestReading = 0
let timer: ReturnType<typeof setTimeout> | undefined

function watch(): () => void {
  isWatched = true
  const readOrRest = () => (document.hidden ? clearTimeout(timer) : void refreshDownloads())
  document.addEventListener('visibilitychange', readOrRest)
  readOrRest()
  return () => {
    isWatched = false
    clearTimeout(timer)
    document.removeEventListener('visibilitychange', readOrRest)
  }
}

/** Of several readings the newest counts. */
export async function refreshDownloads(): Promise<void> {
  if (!isWatched) return
  clearTimeout(timer)
  const reading = ++latestReading
  const read = await readDownloads(store.get(stateProvider).searchQuery.trim())
  if (reading !== latestReading) return
  const state = store.get(stateProvider)
  if (read.outcome === 'success') store.set(stateProvider, { ...state, phase: 'loaded', items: read.value })
  else if (state.phase === 'loading') store.set(stateProvider, { ...state, phase: 'failed' })
  const isRunning = store
    .get(stateProvider)
    .items.some(({ state }) => state === 'inProgress' || state === 'queued')
  if (isRunning && isWatched && !document.hidden) timer = setTimeout(refreshDownloads, readAgainMs)
}

/** The newest, and whatever older ones the person looks for. */
async function readDownloads(words: string): Promise<OperationResult<readonly DownloadItem[]>> {
  const newest = await browserDownloadService.listDownloads(listedCount)
  if (words === '' || newest.outcome !== 'success' || newest.value.length < listedCount) return newest
  const found = await browserDownloadService.listDownloads(foundCount, words)
  if (found.outcome !== 'success') return found
  const known = new Set(newest.value.map(({ id }) => id))
  return { ...newest, value: [...newest.value, ...found.value.filter(({ id }) => !known.has(id))] }
}

export function showDownloadTab(tab: BrowserDownloadManagerState['tab']): void {
  store.set(stateProvider, { ...store.get(stateProvider), tab })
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
