import type { WritableDb } from '../runtime/database.ts'
import { deviceId } from '../runtime/runtime.ts'
import { withoutNoting } from '../sync/shared_data.ts'

/**
 * What this device has told others of its tabs names also those that were closed since. The next run tells it anew, and
 * the cloud keeps nothing of what it was.
 */
export function forgetToldTabs(db: WritableDb): void {
  withoutNoting(db, () => db.run('DELETE FROM device_tabs WHERE id = ?', deviceId(db)))
  db.run("UPDATE sync_place SET usual_bytes = -1 WHERE category = 'tabs'")
}
