import type { WritableDb } from '../../core/runtime/database.ts'
import type { AccountProfile, ExternalIdentity } from '../../protocol/account.ts'
import { hashOfKey } from './secrets.ts'

export interface Account {
  readonly id: number
  readonly email: string | null
  readonly password: string | null
}

/** What a provider vouches for. */
export interface Identity {
  readonly provider: string
  readonly subject: string
}

const sessionLifeMs = 180 * 24 * 3600_000
const fields = 'id, email, password'

/** Who has an account, and on which devices they are signed in. */
export class Accounts {
  readonly #db: WritableDb

  constructor(db: WritableDb) {
    this.#db = db
  }

  get(id: number): Account | undefined {
    return this.#db.get(`SELECT ${fields} FROM account WHERE id = ?`, id)
  }

  withEmail(email: string): Account | undefined {
    return this.#db.get(`SELECT ${fields} FROM account WHERE email = ?`, email)
  }

  withIdentity({ provider, subject }: Identity): Account | undefined {
    const owner = 'SELECT account_id FROM identity WHERE provider = ? AND subject = ?'
    return this.#db.get(`SELECT ${fields} FROM account WHERE id = (${owner})`, provider, subject)
  }

  add(email: string | null): Account {
    const added = this.#db.run('INSERT INTO account (email, created_at) VALUES (?, ?)', email, Date.now())
    return { id: added.lastInsertRowid, email, password: null }
  }

  setEmail(id: number, email: string): void {
    this.#db.run('UPDATE account SET email = ? WHERE id = ?', email, id)
  }

  setPassword(id: number, password: string): void {
    this.#db.run('UPDATE account SET password = ? WHERE id = ?', password, id)
  }

  /** With its sessions, identities and flows. Nothing is counted for its address any more either. */
  remove({ id, email }: Account): void {
    this.#db.transaction(() => {
      this.#db.run('DELETE FROM account WHERE id = ?', id)
      if (email === null) return
      this.#db.run('DELETE FROM flow WHERE email = ?', email)
      this.#db.run('DELETE FROM attempt WHERE email = ?', email)
    })
  }

  all(): (Account & { readonly createdAt: number; readonly sessions: number })[] {
    const sessions = '(SELECT count(*) FROM session WHERE account_id = account.id) AS sessions'
    return this.#db.all(`SELECT ${fields}, created_at AS createdAt, ${sessions} FROM account ORDER BY id`)
  }

  beginSession(accountId: number, keyHash: string): void {
    const now = Date.now()
    this.#db.run(
      'INSERT INTO session (key_hash, account_id, created_at, used_at) VALUES (?, ?, ?, ?)',
      ...[keyHash, accountId, now, now],
    )
    this.#db.run(
      'INSERT INTO device (key_hash, account_id, used_at) VALUES (?, ?, ?)',
      keyHash,
      accountId,
      now,
    )
  }

  /** The device whose session the key opens, or once did. */
  deviceWith(key: string): number | undefined {
    return this.#db.get<{ id: number }>('SELECT id FROM device WHERE key_hash = ?', hashOfKey(key))?.id
  }

  isDeviceOf(id: number, email: string): boolean {
    const found = this.#db.get(
      'SELECT 1 FROM device JOIN account ON account.id = device.account_id WHERE device.id = ? AND email = ?',
      id,
      email,
    )
    return found !== undefined
  }

  /** Whose session the key opens. Being asked for keeps it alive. */
  ofSession(key: string): { readonly account: Account; readonly sessionId: number } | undefined {
    const now = Date.now()
    const session = this.#db.get<{ id: number; accountId: number; usedAt: number }>(
      'SELECT id, account_id AS accountId, used_at AS usedAt FROM session WHERE key_hash = ? AND used_at > ?',
      hashOfKey(key),
      now - sessionLifeMs,
    )
    const account = session && this.get(session.accountId)
    if (!account) return undefined
    if (now - session.usedAt > 3600_000) {
      this.#db.run('UPDATE session SET used_at = ? WHERE id = ?', now, session.id)
      this.#db.run('UPDATE device SET used_at = ? WHERE key_hash = ?', now, hashOfKey(key))
    }
    return { account, sessionId: session.id }
  }

  endSession(key: string): void {
    this.#db.run('DELETE FROM session WHERE key_hash = ?', hashOfKey(key))
  }

  endSessionOf(id: number): void {
    this.#db.run('DELETE FROM session WHERE id = ?', id)
  }

  endAllSessions(accountId: number): void {
    this.#db.run('DELETE FROM session WHERE account_id = ?', accountId)
  }

  clearOld(): void {
    for (const table of ['session', 'device'])
      this.#db.run(`DELETE FROM ${table} WHERE used_at <= ?`, Date.now() - sessionLifeMs)
  }

  identities(accountId: number): ExternalIdentity[] {
    const rows = this.#db.all<{
      id: number
      provider: string
      subject: string
      linked: number
      used: number
    }>(
      'SELECT id, provider, subject, linked_at AS linked, used_at AS used FROM identity WHERE account_id = ? ORDER BY id',
      accountId,
    )
    return rows.map(({ id, provider, subject, linked, used }) => ({
      id: BigInt(id),
      providerKey: provider,
      subject,
      linkedAt: new Date(linked),
      usedAt: used ? new Date(used) : undefined,
    }))
  }

  link(accountId: number, { provider, subject }: Identity): void {
    this.#db.run(
      'INSERT INTO identity (account_id, provider, subject, linked_at) VALUES (?, ?, ?, ?)',
      ...[accountId, provider, subject, Date.now()],
    )
  }

  unlink(id: bigint): void {
    this.#db.run('DELETE FROM identity WHERE id = ?', id)
  }

  noteUse({ provider, subject }: Identity): void {
    this.#db.run(
      'UPDATE identity SET used_at = ? WHERE provider = ? AND subject = ?',
      ...[Date.now(), provider, subject],
    )
  }
}

export function profileOf({ id, email }: Account): AccountProfile {
  return {
    accountId: id,
    primaryText: email?.split('@')[0] ?? '',
    email: email ?? undefined,
    accountCode: 0,
    avatar: undefined,
  }
}
