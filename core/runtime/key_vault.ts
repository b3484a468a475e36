import { randomBytes } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { seal, unseal } from './seal.ts'

const keyBytes = 32
const service = 'Vexlan'
export const sealedKeysFile = 'ai-keys.secret'

/** Where the system keeps secrets. None where it has no such place, or won't open it. */
interface SecretStore {
  read(): Promise<Uint8Array | undefined>
  write(secret: Uint8Array): Promise<void>
}

/**
 * Seals what opens something elsewhere: keys of providers, sessions. The one key that opens them all lies in the
 * system's store for secrets; without such a store, in a file beside the database that only the person can read.
 */
export class KeyVault {
  readonly #file: string
  readonly #store: SecretStore | undefined
  #known: readonly Uint8Array[] | undefined
  #making: Promise<Uint8Array> | undefined

  constructor(supportFolder: string, { usesSystemStore }: { usesSystemStore: boolean }) {
    this.#file = join(supportFolder, sealedKeysFile)
    this.#store = usesSystemStore ? systemStore(supportFolder) : undefined
  }

  /** `owner` is whom the key belongs to: for anybody else it can't be opened. */
  async seal(secret: string, owner: string): Promise<Uint8Array> {
    const [found] = await this.#masters()
    return seal(Buffer.from(secret), found ?? (await this.#makeOnce()), owner)
  }

  /** One that can't be opened any more counts as not set. */
  async open(sealed: Uint8Array | null, owner: string): Promise<string> {
    if (!sealed) return ''
    for (const master of await this.#masters()) {
      const opened = unseal(sealed, master, owner)
      if (opened) return Buffer.from(opened).toString('utf8')
    }
    return ''
  }

  /** There are two when the system's store was locked while a key was sealed. */
  async #masters(): Promise<readonly Uint8Array[]> {
    if (this.#known) return this.#known
    const found = [this.#readFile(), await this.#store?.read().catch(() => undefined)]
    const masters = found.filter((key) => key?.length === keyBytes) as Uint8Array[]
    if (masters.length > 0) this.#known = masters
    return masters
  }

  /** Of two that are made at once, one would be lost with all that it has sealed. */
  #makeOnce(): Promise<Uint8Array> {
    this.#making ??= this.#makeMaster().finally(() => {
      this.#making = undefined
    })
    return this.#making
  }

  async #makeMaster(): Promise<Uint8Array> {
    const made = randomBytes(keyBytes)
    try {
      if (!this.#store) throw new Error('this system keeps no secrets')
      await this.#store.write(made)
      // Some stores take everything and keep nothing.
      if (Buffer.compare((await this.#store.read()) ?? new Uint8Array(), made) !== 0)
        throw new Error('the store has not kept it')
    } catch {
      writeFileSync(this.#file, made, { mode: 0o600 })
    }
    this.#known = [made]
    return made
  }

  #readFile(): Uint8Array | undefined {
    try {
      return readFileSync(this.#file)
    } catch {
      return undefined
    }
  }
}

/** The library is loaded with the first key: nobody else needs it. */
function systemStore(supportFolder: string): SecretStore {
  const entry = async () => {
    const { AsyncEntry } = await import('@napi-rs/keyring')
    // By itself it would fall back on a store of Linux that forgets everything at a restart.
    return new AsyncEntry(service, `keys of ${supportFolder}`, {
      linux: { store: 'secret-service' },
    })
  }
  return {
    async read() {
      const secret = await (await entry()).getSecret()
      return secret ? Uint8Array.from(secret) : undefined
    },
    async write(secret) {
      await (await entry()).setSecret(secret)
    },
  }
}
