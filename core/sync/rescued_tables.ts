import type { WritableDb } from '../runtime/database.ts'

const hasSync = (db: WritableDb) => db.get("SELECT 1 FROM sqlite_master WHERE name = 'sync_state'")

/** Rows that are saved from a damaged file were changed by nobody: without its row, no trigger notes anything. */
export function stopNoting(db: WritableDb): void {
  if (hasSync(db)) db.run('DELETE FROM sync_state')
}

/** What was lost here may stand in the cloud: the next run reads all of it again. */
export function noteAgain(db: WritableDb): void {
  if (!hasSync(db)) return
  db.run('INSERT OR IGNORE INTO sync_state (id) VALUES (1)')
  db.run('UPDATE sync_state SET is_merging = 0')
  db.run('DELETE FROM sync_place')
}
