import type { WritableDb } from '../../core/runtime/database.ts'
import type { Caller } from '../program/callers.ts'

const minute = 60_000
const hour = 60 * minute
const day = 24 * hour

/** How often within which time. */
const limits = {
  codeForAddress: [
    [1, minute],
    [5, hour],
    [20, day],
  ],
  codeForCaller: [[60, hour]],
  passwordForAddress: [[10, 15 * minute]],
  passwordForCaller: [[50, 15 * minute]],
  flowForCaller: [[300, hour]],
} as const satisfies Record<string, readonly (readonly [times: number, withinMs: number])[]>
type Kind = 'code' | 'password'

/** Counts what strangers may try only so often, by the address that it is about and by who calls. */
export class Limits {
  readonly #db: WritableDb

  constructor(db: WritableDb) {
    this.#db = db
  }

  /** Counts one more, unless there have been too many. */
  allow(kind: Kind, email: string, caller: Caller): boolean {
    if (this.#isOver(`${kind}ForAddress`, email)) return false
    if (!this.#allowCaller(`${kind}ForCaller`, caller)) return false
    this.#count(`${kind}ForAddress`, email)
    return true
  }

  allowFlow(caller: Caller): boolean {
    return this.#allowCaller('flowForCaller', caller)
  }

  /** For codes that never went out. */
  takeBackCode(email: string): void {
    const newest = 'SELECT max(rowid) FROM attempt WHERE kind = ? AND subject = ?'
    this.#db.run(`DELETE FROM attempt WHERE rowid = (${newest})`, 'codeForAddress', email)
  }

  /** Whoever has shown that the address is theirs has not been guessing. */
  forgive(email: string): void {
    this.#db.run("DELETE FROM attempt WHERE subject = ? AND kind LIKE '%ForAddress'", email)
  }

  clearOld(): void {
    this.#db.run('DELETE FROM attempt WHERE at < ?', Date.now() - day)
  }

  #allowCaller(name: keyof typeof limits, { name: subject, isHere }: Caller): boolean {
    // Whoever runs programs on the server's own machine is the person whose server it is.
    if (isHere) return true
    if (this.#isOver(name, subject)) return false
    this.#count(name, subject)
    return true
  }

  #count(name: keyof typeof limits, subject: string): void {
    this.#db.run('INSERT INTO attempt (kind, subject, at) VALUES (?, ?, ?)', name, subject, Date.now())
  }

  #isOver(name: keyof typeof limits, subject: string): boolean {
    return limits[name].some(([times, withinMs]) => {
      const since = Date.now() - withinMs
      const found = this.#db.get<{ count: number }>(
        'SELECT count(*) AS count FROM attempt WHERE kind = ? AND subject = ? AND at > ?',
        name,
        subject,
        since,
      )
      return (found?.count ?? 0) >= times
    })
  }
}
