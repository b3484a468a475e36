import { timingSafeEqual } from 'node:crypto'
import type { WritableDb } from '../../core/runtime/database.ts'
import { SyncVaultPinState } from '../../protocol/sync.ts'
import { SyncRefusal } from '../../protocol/sync_service.ts'
import { ByteReader, encode } from '../../protocol/wire/wire.ts'
import { refuse } from '../account/refusals.ts'
import { HalfSeal } from './half_seal.ts'
import { refuseSync } from './refusals.ts'

/** What a PIN opens. */
export interface Lock {
  readonly pin: SyncVaultPinState
  readonly proof: Uint8Array
  readonly half: Uint8Array
}

interface Vault {
  readonly id: string
  readonly sealedHalf: Uint8Array
  readonly wrongPins: number
  readonly closedUntil: number
}

const secretBytes = 32
const freeTries = 2
const secondsForEachWrongPin = 5

/** One for each account. Whoever doesn't know its PIN finds it ever longer closed, on all devices together. */
export class Vaults {
  readonly #db: WritableDb
  readonly #seal: HalfSeal

  constructor(db: WritableDb, folder: string) {
    this.#db = db
    this.#seal = new HalfSeal(folder)
  }

  read(account: number): { readonly id: string; readonly pin: SyncVaultPinState } | undefined {
    const found = this.#db.get<{ id: string; pin: Uint8Array }>(
      'SELECT id, pin FROM sync_vault WHERE account_id = ?',
      account,
    )
    return found && { id: found.id, pin: SyncVaultPinState.read(new ByteReader(found.pin)) }
  }

  /** Ends the call of a device that knows another vault. */
  require(account: number, id: string): void {
    this.#get(account, id)
  }

  setUp(account: number, id: string, lock: Lock): void {
    const standing = this.read(account)
    if (standing?.id === id) return
    if (standing) refuseSync(SyncRefusal.of.vaultExists())
    this.#db.run(
      'INSERT INTO sync_vault (account_id, id, pin, sealed_half) VALUES (?, ?, ?, ?)',
      ...[account, id, encode(SyncVaultPinState, lock.pin), this.#sealLock(lock, id)],
    )
  }

  /** The server's half, for the right PIN. */
  open(account: number, id: string, proof: Uint8Array): Uint8Array {
    const vault = this.#get(account, id)
    // With the clock set back, nobody waits longer than they would have.
    const wait = Math.min(vault.closedUntil - Date.now(), waitAfter(vault.wrongPins))
    if (wait > 0) refuseSync(SyncRefusal.of.wrongPin({ waitSeconds: Math.ceil(wait / 1000) }))
    const { isRight, half } = this.#compare(vault, proof)
    const wrongPins = isRight ? 0 : vault.wrongPins + 1
    const waitMs = waitAfter(wrongPins)
    this.#db.run(
      'UPDATE sync_vault SET wrong_pins = ?, closed_until = ? WHERE account_id = ?',
      ...[wrongPins, Date.now() + waitMs, account],
    )
    return isRight ? half : refuseSync(SyncRefusal.of.wrongPin({ waitSeconds: waitMs / 1000 }))
  }

  changePin(account: number, id: string, oldProof: Uint8Array, lock: Lock): void {
    // The answer to the same question was lost. Nobody else knows this half, so it is no way to try out PINs.
    if (timingSafeEqual(this.#compare(this.#get(account, id), oldProof).half, asSecret(lock.half))) return
    this.open(account, id, oldProof)
    this.#db.run(
      'UPDATE sync_vault SET pin = ?, sealed_half = ? WHERE account_id = ?',
      ...[encode(SyncVaultPinState, lock.pin), this.#sealLock(lock, id), account],
    )
  }

  /** With all that the account has synced, so that a new PIN can be set. */
  remove(account: number): void {
    this.#db.run('DELETE FROM sync_vault WHERE account_id = ?', account)
  }

  /** Those that no PIN opens, for want of the right file. */
  lostCount(): number {
    const all = this.#db.all<{ id: string; half: Uint8Array }>(
      'SELECT id, sealed_half AS half FROM sync_vault',
    )
    return all.filter(({ id, half }) => !this.#seal.open(half, id)).length
  }

  #get(account: number, id: string): Vault {
    const vault = this.#db.get<Vault>(
      `SELECT id, sealed_half AS sealedHalf, wrong_pins AS wrongPins, closed_until AS closedUntil
        FROM sync_vault WHERE account_id = ?`,
      account,
    )
    if (!vault) refuseSync(SyncRefusal.of.noVault())
    if (vault.id !== id) refuseSync(SyncRefusal.of.otherVault())
    return vault
  }

  #sealLock({ proof, half }: Lock, id: string): Uint8Array {
    return this.#seal.seal(Buffer.concat([asSecret(proof), asSecret(half)]), id)
  }

  #compare({ id, sealedHalf }: Vault, proof: Uint8Array) {
    const opened = this.#seal.open(sealedHalf, id) ?? refuseSync(SyncRefusal.of.lostHalf())
    const isRight = timingSafeEqual(opened.subarray(0, secretBytes), asSecret(proof))
    return { isRight, half: opened.subarray(secretBytes) }
  }
}

function waitAfter(wrongPins: number): number {
  return wrongPins > freeTries ? wrongPins * secondsForEachWrongPin * 1000 : 0
}

function asSecret(bytes: Uint8Array): Uint8Array {
  if (bytes.length !== secretBytes) refuse('notUnderstood')
  return bytes
}
