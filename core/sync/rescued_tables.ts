import type { WritableDb } from '../runtime/database.ts'

const hasSync = (db: WritableDb) => db.get("SELECT 1 FROM sqlite_master WHERE name = 'sync_state'")

/** Rows that are saved from a damaged file were changed by nobody: without its row, no trigger notes anything. */
export function stopNoting(db: WritableDb): void {
  if (hasSync(db)) db.run('DELETE FROM sync_state')
}

const removals = [
  ['visit_removal', 'DELETE FROM visit_removal'],
  ['sync_record', "DELETE FROM sync_record WHERE removed > 0 OR kind = 'chat_removal'"],
] as const

/** Other devices delete what these tables name: a page that only seems to belong to one must not decide that. */
export function dropRemovals(db: WritableDb, piecedTables: ReadonlySet<string>): void {
  for (const [table, sql] of removals) if (piecedTables.has(table)) db.run(sql)
}

/** What was lost here may stand in the cloud: the next run reads all of it again. */
export function noteAgain(db: WritableDb): void {
  if (!hasSync(db)) return
  db.run('INSERT OR IGNORE INTO sync_state (id) VALUES (1)')
  db.run('UPDATE sync_state SET is_merging = 0')
  db.run('DELETE FROM sync_place')
}
