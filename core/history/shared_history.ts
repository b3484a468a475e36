import type { ReadableDb, WritableDb } from '../runtime/database.ts'
import { sharedTimeMs } from '../sync/clock.ts'
import type { SharedData } from '../sync/shared_data.ts'

interface Visit {
  readonly id: number
  readonly url: string
  readonly title: string
  readonly visited_at_ms: number
}

type PackedVisit = readonly [url: string, title: string, visitedAtMs: number]

const place = { category: 'history', screens: 'history' } as const

/** A file of this computer is none of another one. Its visits stay unsent. */
const isShared = "url NOT LIKE 'file:%'"

const countRows = (db: ReadableDb, rows: string) =>
  db.get<{ count: number }>(`SELECT count(*) AS count FROM ${rows}`)?.count ?? 0

/** A visit is the same on every device by its address and its time. */
export const sharedVisits: SharedData<Visit> = {
  ...place,
  kind: 'visit',
  countUnsent: (db) => countRows(db, `visit_unsent JOIN visit ON id = visit_id WHERE ${isShared}`),
  unsent: (db, last, limit) =>
    db.all<Visit>(
      `SELECT visit.* FROM visit_unsent JOIN visit ON id = visit_id
        WHERE visit_id > ? AND ${isShared} ORDER BY visit_id LIMIT ?`,
      last?.id ?? 0,
      limit,
    ),
  markSent(db, visits) {
    const isStill = 'EXISTS (SELECT 1 FROM visit WHERE id = ?1 AND title = ?2 AND visited_at_ms = ?3)'
    const sql = `DELETE FROM visit_unsent WHERE visit_id = ?1 AND ${isStill}`
    for (const { id, title, visited_at_ms } of visits) db.run(sql, id, title, visited_at_ms)
  },
  all: (db, last, limit) =>
    db.all<Visit>(
      'SELECT * FROM visit WHERE id > ? AND id NOT IN (SELECT visit_id FROM visit_unsent) ORDER BY id LIMIT ?',
      last?.id ?? 0,
      limit,
    ),
  pack: ({ url, title, visited_at_ms }): PackedVisit => [url, title, visited_at_ms],
  merge: (db, visits) => (visits as readonly PackedVisit[]).filter((visit) => mergeVisit(db, visit)).length,
  sendAnew: (db) => void db.run('INSERT OR IGNORE INTO visit_unsent (visit_id) SELECT id FROM visit'),
  forgetRemoved: () => {},
}

function mergeVisit(db: WritableDb, [url, title, visitedAtMs]: PackedVisit): boolean {
  const before = 'SELECT until_ms FROM visit_removal WHERE from_ms <= ? ORDER BY from_ms DESC LIMIT 1'
  const { until_ms = 0 } = db.get<{ until_ms: number }>(before, visitedAtMs) ?? {}
  if (visitedAtMs < until_ms) return false
  const known = db.get<Visit>('SELECT * FROM visit WHERE url = ? AND visited_at_ms = ?', url, visitedAtMs)
  if (!known) {
    db.run('INSERT INTO visit (url, title, visited_at_ms) VALUES (?, ?, ?)', url, title, visitedAtMs)
    return true
  }
  if (known.title === title) {
    db.run('DELETE FROM visit_unsent WHERE visit_id = ?', known.id)
    return false
  }
  const isOwnLater = db.get('SELECT 1 FROM visit_unsent WHERE visit_id = ?', known.id) !== undefined
  if (title === '' || isOwnLater) return false
  db.run('UPDATE visit SET title = ? WHERE id = ?', title, known.id)
  return true
}

interface Removal {
  readonly from_ms: number
  readonly until_ms: number
}

type PackedRemoval = readonly [fromMs: number, untilMs: number]

const isWaiting = "state IN ('unsent', 'moved')"

/** The clocks of two devices may differ by so much. */
const inaccuracyMs = 2000
const latestEnd = (db: ReadableDb) => sharedTimeMs(db) + inaccuracyMs

/** They hold also against visits that arrive later. */
export const sharedRemovals: SharedData<Removal> = {
  ...place,
  kind: 'visit_removal',
  // From a time when the clock was ahead and nobody knew: until then, no visit would reach another device.
  prepare(db) {
    const sql =
      "UPDATE visit_removal SET until_ms = ?1, state = 'unsent' WHERE until_ms > ?1 AND from_ms < ?1"
    db.run(sql, latestEnd(db))
  },
  countUnsent: (db) => countRows(db, `visit_removal WHERE ${isWaiting}`),
  unsent: readWaiting,
  removals: readWaiting,
  markSent(db, removals) {
    const sql = `UPDATE visit_removal SET state = iif(state = 'moved', 'forgotten', 'sent')
      WHERE from_ms = ? AND until_ms = ? AND ${isWaiting}`
    for (const { from_ms, until_ms } of removals) db.run(sql, from_ms, until_ms)
  },
  all: (db, last, limit) => readRemovals(db, '', last, limit),
  pack: ({ from_ms, until_ms }): PackedRemoval => [from_ms, until_ms],
  wordsToForget(db) {
    const sql = "SELECT max(until_ms - from_ms) AS longest FROM visit_removal WHERE state = 'sent'"
    const longest = db.get<{ longest: number | null }>(sql)?.longest ?? 0
    if (longest === 0) return undefined
    return longest > 1 ? 'many' : 'few'
  },
  hasForgotten: (db) => void db.run("UPDATE visit_removal SET state = 'forgotten' WHERE state = 'sent'"),
  merge(db, removals) {
    return (removals as readonly PackedRemoval[]).filter(([fromMs, untilMs]) => {
      return removeRange(db, fromMs, untilMs, 'forgotten') > 0
    }).length
  },
  // What was removed on another device can't be read here either.
  heard(core) {
    core.sites.forgetUnneeded()
    core.db().emptyLog()
  },
  sendAnew: (db) => void db.run("UPDATE visit_removal SET state = 'unsent'"),
  forgetRemoved: (db) => void db.run('DELETE FROM visit_removal'),
}

function readWaiting(db: ReadableDb, last: Removal | undefined, limit: number): Removal[] {
  return readRemovals(db, `AND ${isWaiting}`, last, limit)
}

function readRemovals(db: ReadableDb, which: string, last: Removal | undefined, limit: number): Removal[] {
  const sql = `SELECT from_ms, until_ms FROM visit_removal WHERE from_ms > ? ${which} ORDER BY from_ms LIMIT ?`
  return db.all<Removal>(sql, last?.from_ms ?? -1, limit)
}

/**
 * Removes all visits of that time under one mark, together with what was marked around it. To be called without noting
 * changes. Answers how many visits that were.
 */
export function removeRange(
  db: WritableDb,
  fromMs: number,
  givenUntilMs: number,
  state: 'unsent' | 'forgotten',
): number {
  const end = latestEnd(db)
  const untilMs = fromMs < end ? Math.min(givenUntilMs, end) : givenUntilMs
  const near = 'from_ms <= ?2 AND until_ms >= ?1'
  const joined = db.get<{ first: number | null; last: number | null; waiting: number }>(
    `SELECT min(from_ms) AS first, max(until_ms) AS last, sum(state <> 'forgotten') AS waiting
      FROM visit_removal WHERE ${near}`,
    fromMs,
    untilMs,
  )
  const [first, last] = [
    Math.min(fromMs, joined?.first ?? fromMs),
    Math.max(untilMs, joined?.last ?? untilMs),
  ]
  db.run(`DELETE FROM visit_removal WHERE ${near}`, fromMs, untilMs)
  db.run(
    'INSERT INTO visit_removal (from_ms, until_ms, state) VALUES (?, ?, ?)',
    first,
    last,
    joined?.waiting ? 'unsent' : state,
  )
  return db.run('DELETE FROM visit WHERE visited_at_ms >= ? AND visited_at_ms < ?', fromMs, untilMs).changes
}
