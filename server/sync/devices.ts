import type { WritableDb } from '../../core/runtime/database.ts'
import { refuse } from '../account/refusals.ts'

const longestId = 64
const longestDescription = 4096

/** The devices that take part, each with the session by which it is signed in. */
export class Devices {
  readonly #db: WritableDb

  constructor(db: WritableDb) {
    this.#db = db
  }

  note(account: number, session: number, id: string, description: Uint8Array): void {
    if (id.length > longestId || description.length > longestDescription) refuse('tooLong')
    this.#db.run(
      `INSERT INTO sync_device (account_id, id, session_id, description) VALUES (?, ?, ?, ?)
        ON CONFLICT DO UPDATE SET session_id = excluded.session_id, description = excluded.description`,
      ...[account, id, session, description],
    )
  }

  noteSynced(account: number, id: string): void {
    this.#db.run(
      'UPDATE sync_device SET synced_at = ? WHERE account_id = ? AND id = ?',
      Date.now(),
      account,
      id,
    )
  }

  all(account: number): { id: string; description: Uint8Array; syncedAtMs: number | undefined }[] {
    const rows = this.#db.all<{ id: string; description: Uint8Array; syncedAt: number | null }>(
      'SELECT id, description, synced_at AS syncedAt FROM sync_device WHERE account_id = ? ORDER BY synced_at DESC',
      account,
    )
    return rows.map(({ syncedAt, ...device }) => ({ ...device, syncedAtMs: syncedAt ?? undefined }))
  }

  /** Whoever has the device is no longer signed in there. */
  remove(account: number, id: string): void {
    const own = 'FROM sync_device WHERE account_id = ? AND id = ?'
    this.#db.transaction(() => {
      this.#db.run(`DELETE FROM session WHERE id = (SELECT session_id ${own})`, account, id)
      this.#db.run(`DELETE ${own}`, account, id)
    })
  }
}
