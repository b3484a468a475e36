import { HistoryError } from './errors.ts'
import { handle, int32, int64, list, newHandle, operation, record, text, type ValueOf } from './wire/wire.ts'

/** In microseconds, UTC. */
export const NativeTimestamp = record('NativeTimestamp', { value: int64 })

/** One visit. */
export const NativeHistoryEntry = record('NativeHistoryEntry', {
  id: text,
  url: text,
  title: text,
  visitedAt: NativeTimestamp,
})
export type NativeHistoryEntry = ValueOf<typeof NativeHistoryEntry>

export const historyClearRanges = ['last_hour', 'last_day', 'last_week', 'all'] as const
export type HistoryClearRange = (typeof historyClearRanges)[number]
const hourMs = 3_600_000
/** How far back each goes. */
export const historyClearRangeMs: Readonly<Record<HistoryClearRange, number>> = {
  last_hour: hourMs,
  last_day: 24 * hourMs,
  last_week: 7 * 24 * hourMs,
  all: Number.POSITIVE_INFINITY,
}

const history = handle('BrowserHistory')
const fails = HistoryError
const entries = { gives: list(NativeHistoryEntry), fails }

export const createBrowserHistory = operation(129, 'browserHistory.new', {
  gives: newHandle('BrowserHistory'),
})
/** The newest come first. */
export const getBrowserHistory = operation(128, 'getBrowserHistory', {
  takes: { history, offset: int32, limit: int32 },
  ...entries,
})
/** Every visit whose title or address holds all the words. */
export const searchBrowserHistory = operation(130, 'searchBrowserHistory', {
  takes: { history, query: text },
  ...entries,
})
export const deleteHistoryEntry = operation(127, 'deleteHistoryEntry', {
  takes: { history, entryId: text },
  fails,
})
export const clearBrowserData = operation(125, 'clearBrowserData', {
  takes: { history, timeRange: text, categories: list(text) },
  fails,
})

/** The same search, with no more in its answer than is shown. */
export const searchHistoryPage = operation(1070, 'searchHistoryPage', {
  takes: { history, query: text, offset: int32, limit: int32 },
  ...entries,
})
/** All visits of an address from one moment until before another. */
export const deleteHistoryVisits = operation(1071, 'deleteHistoryVisits', {
  takes: { history, url: text, fromMs: int64, untilMs: int64 },
  fails,
})
