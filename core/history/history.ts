import { HistoryError } from '../../protocol/errors.ts'
import { chineseWordsIn } from '../../protocol/find_by_words.ts'
import * as calls from '../../protocol/history.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import { forgetUnchosenSites } from '../preferences/site_settings.ts'
import { fail } from '../runtime/answers.ts'
import type { Core } from '../runtime/core.ts'
import type { ReadableDb, WritableDb } from '../runtime/database.ts'
import { sharedTimeMs } from '../sync/clock.ts'
import { withoutNoting } from '../sync/shared_data.ts'
import { aheadMs } from '../sync/tables.ts'
import { forgetToldTabs } from '../workspace/told_tabs.ts'
import { removeRange } from './shared_history.ts'
import { holdsWords } from './words_of_pages.ts'

interface VisitRow {
  readonly id: number
  readonly url: string
  readonly title: string
  readonly shownAtMs: number
}

/** The window knows only this computer's clock. */
const shown = `SELECT id, url, title, visited_at_ms - ${aheadMs} AS shownAtMs FROM visit`
const newestFirst = 'ORDER BY visited_at_ms DESC, id DESC'

export function recentVisits(db: ReadableDb, limit: number, offset: number): calls.NativeHistoryEntry[] {
  const sql = `${shown} ${newestFirst} LIMIT ? OFFSET ?`
  return db.all<VisitRow>(sql, limit, offset).map(entryOf)
}

/** Where the person has been: read, searched and deleted. Visits themselves come with the tabs. */
export function answerHistory(core: Core): void {
  const { answer } = core
  answer(calls.createBrowserHistory, () => Handle.standing('BrowserHistory'))
  answer(calls.getBrowserHistory, ({ offset, limit }) => recentVisits(core.db(), limit, offset))
  answer(calls.searchBrowserHistory, ({ query }) => searchVisits(core.db(), query, -1, 0))
  answer(calls.searchHistoryPage, ({ query, limit, offset }) => searchVisits(core.db(), query, limit, offset))

  answer(calls.deleteHistoryEntry, ({ entryId }) =>
    forget(core, (db) => {
      const { changes } = db.run('DELETE FROM visit WHERE id = ?', Number(entryId))
      if (changes === 0) fail(HistoryError, HistoryError.of.notFound({ field0: entryId }))
    }),
  )
  answer(calls.deleteHistoryVisits, ({ url, fromMs, untilMs }) =>
    forget(core, (db) => {
      const sql = `DELETE FROM visit WHERE url = ?
        AND visited_at_ms >= ? + ${aheadMs} AND visited_at_ms < ? + ${aheadMs}`
      db.run(sql, url, fromMs, untilMs)
    }),
  )
  answer(calls.clearBrowserData, ({ timeRange, categories }) => {
    const range = calls.historyClearRanges.find((known) => known === timeRange)
    if (!range) return fail(HistoryError, HistoryError.of.invalidTimeRange({ field0: timeRange }))
    const unknown = categories.find((category) => category !== 'history')
    if (unknown !== undefined) fail(HistoryError, HistoryError.of.invalidInput({ field0: unknown }))
    if (categories.length === 0) return
    forget(core, (db) => {
      clearVisits(db, calls.historyClearRangeMs[range])
      core.keptAnswers.forgetSince(Math.max(0, Date.now() - calls.historyClearRangeMs[range]))
      if (range === 'all') forgetUnchosenSites(db)
    })
  })
}

/** What is deleted can be read in no file any more, and neither can what was known of its pages. */
function forget(core: Core, work: (db: WritableDb) => void): void {
  core.db().transaction(() => {
    work(core.db())
    forgetToldTabs(core.db())
    core.sites.forgetUnneeded()
    core.sessions.forgetUnneeded()
    core.keptAnswers.forgetUnneeded()
  })
  core.db().emptyLog()
}

export function clearVisits(db: WritableDb, lastMs: number): void {
  const now = sharedTimeMs(db)
  withoutNoting(db, () => removeRange(db, Math.max(0, now - lastMs), now + 1, 'unsent'))
  // From a time when the clock was ahead. A mark as long as that would hold against all that others visit until then.
  const sql = 'DELETE FROM visit WHERE visited_at_ms > ? AND visited_at_ms >= ?'
  db.run(sql, now, Math.max(0, Date.now() - lastMs))
}

export function searchVisits(
  db: ReadableDb,
  query: string,
  limit: number,
  offset: number,
): calls.NativeHistoryEntry[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean)
  if (words.length === 0) fail(HistoryError, HistoryError.of.invalidInput({ field0: 'an empty query' }))
  const find = (wanted: readonly string[], limit: number, offset: number) => {
    const { sql, patterns } = holdsWords(wanted)
    return db.all<VisitRow>(
      `${shown} WHERE ${sql} ${newestFirst} LIMIT ? OFFSET ?`,
      ...patterns,
      limit,
      offset,
    )
  }
  const parts = words.flatMap(chineseWordsIn)
  const isApart = parts.length > words.length && find(words, 1, 0).length === 0
  return find(isApart ? parts : words, limit, offset).map(entryOf)
}

function entryOf({ id, url, title, shownAtMs }: VisitRow): calls.NativeHistoryEntry {
  return { id: String(id), url, title, visitedAt: { value: shownAtMs * 1000 } }
}
