import type { ReadableDb, WritableDb } from '../runtime/database.ts'
import { aheadMs } from './tables.ts'

const leastDifferenceMs = 1000

/** The time by which the devices compare what they have, as far as the last run has measured it. */
export function sharedTimeMs(db: ReadableDb): number {
  return Date.now() + (db.get<{ ahead: number }>(`SELECT ${aheadMs} AS ahead`)?.ahead ?? 0)
}

/** The clock of this computer may be set to any year: changes are given the server's time. */
export function adoptServerTime(db: WritableDb, serverMs: number): void {
  const ahead = serverMs - Date.now()
  const latest = serverMs * 1000
  db.run(
    'UPDATE sync_state SET ahead = ?',
    Math.abs(ahead) < leastDifferenceMs ? 0 : Math.round(ahead) * 1000,
  )
  // What was noted in the future would win against everybody until then.
  const sql = 'SELECT kind, id, changed, clocks, removed FROM sync_record WHERE unsent > ?'
  type Row = { kind: string; id: string; changed: number; clocks: string; removed: number }
  for (const { kind, id, changed, clocks, removed } of db.all<Row>(sql, latest + leastDifferenceMs * 1000)) {
    const fields = Object.entries(JSON.parse(clocks) as Record<string, number>)
    const isThere = Math.max(changed, ...fields.map(([, clock]) => clock)) > removed
    const clamped = fields.map(([field, clock]) => [field, Math.min(clock, latest)])
    db.run(
      'UPDATE sync_record SET changed = ?, clocks = ?, removed = ?, unsent = ? WHERE kind = ? AND id = ?',
      Math.min(changed, latest),
      JSON.stringify(Object.fromEntries(clamped)),
      Math.min(removed, isThere ? latest - 1 : latest),
      latest,
      kind,
      id,
    )
  }
  db.run('UPDATE sync_state SET now = ? WHERE now > ?', latest, latest + leastDifferenceMs * 1000)
}
