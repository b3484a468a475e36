import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { seal, unseal } from '../../core/runtime/seal.ts'

export const halfKeyFile = 'pin.key'
const keyBytes = 32

/**
 * Seals the server's halves of all vaults. Six digits are soon tried out: a backup alone must not be enough for it, so
 * the key lies in a file of its own, which no backup holds.
 */
export class HalfSeal {
  readonly #path: string

  constructor(folder: string) {
    this.#path = join(folder, halfKeyFile)
  }

  seal(half: Uint8Array, vault: string): Uint8Array {
    return seal(half, this.#read() ?? this.#make(), vault)
  }

  open(sealed: Uint8Array, vault: string): Uint8Array | undefined {
    const key = this.#read()
    return key && unseal(sealed, key, vault)
  }

  /** Each time: the person may put back the one that belongs to a restored copy. */
  #read(): Uint8Array | undefined {
    const key = existsSync(this.#path) ? readFileSync(this.#path) : undefined
    return key?.length === keyBytes ? key : undefined
  }

  #make(): Uint8Array {
    const made = randomBytes(keyBytes)
    writeFileSync(this.#path, made, { mode: 0o600, flush: true })
    return made
  }
}
