import { randomUUID } from 'node:crypto'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { missingPartsOf } from '../../protocol/extension_parts.ts'
import type { InstalledWebExtension, ReadExtensionPackage } from '../../protocol/extensions.ts'
import type { ExtensionStore } from './extension_store.ts'
import { PackageArchive } from './package_archive.ts'
import {
  identityByName,
  openPackage,
  type SignedPackage,
  UntrustedPackageError,
} from './package_signature.ts'
import { type ReadManifest, readManifest } from './read_manifest.ts'

interface WaitingPackage {
  readonly signed: SignedPackage
  readonly read: ReadManifest
  readonly archive: PackageArchive
  readonly file: string
  readonly language: string
}

interface ReadOptions {
  /** Any other extension is refused. */
  readonly id?: string | undefined
  /** For its name and what it says of itself. */
  readonly language: string
}

/** The same whatever language the person reads. */
async function ownName(archive: PackageArchive, { manifest, name }: ReadManifest): Promise<string> {
  const { default_locale: language } = manifest
  return language === undefined ? name : (await readManifest(archive, language)).name
}

/** Packages that have been read, and wait for the person's word. What was checked is what will be unpacked. */
export class WaitingPackages {
  readonly #store: ExtensionStore
  readonly #folder: string
  readonly #waiting = new Map<string, WaitingPackage>()

  constructor(store: ExtensionStore, folder: string) {
    this.#store = store
    this.#folder = folder
  }

  /** A new file in our folder for as long as `use` takes. */
  async withFile<T>(use: (file: string) => Promise<T>): Promise<T> {
    await mkdir(this.#folder, { recursive: true })
    const file = join(this.#folder, randomUUID())
    try {
      return await use(file)
    } finally {
      await rm(file, { force: true })
    }
  }

  readContent(content: Uint8Array, options: ReadOptions): Promise<ReadExtensionPackage> {
    return this.withFile(async (file) => {
      await writeFile(file, content, { mode: 0o600 })
      return this.read(file, options)
    })
  }

  async read(file: string, { id, language }: ReadOptions): Promise<ReadExtensionPackage> {
    await mkdir(this.#folder, { recursive: true })
    const token = randomUUID()
    const path = join(this.#folder, `${token}.zip`)
    let archive: PackageArchive | undefined
    try {
      const maker = await openPackage(file, path)
      if (id !== undefined && maker?.id !== id)
        throw new UntrustedPackageError(`it is ${maker?.id ?? 'unsigned'}, and not ${id}`, 'ofOther')
      archive = await PackageArchive.open(path)
      const read = await readManifest(archive, language)
      const signed = maker ?? identityByName(await ownName(archive, read))
      this.#waiting.set(token, { signed, read, archive, file: path, language })
      const { name, version, description, icon, permissions, origins } = read
      const shown = { name, version, description, icon, permissions, origins }
      return {
        ...{ token, id: signed.id, ...shown },
        missingParts: missingPartsOf(read.manifest),
        newAccess: this.#newAccess(signed.id, read),
      }
    } catch (error) {
      archive?.close()
      await rm(path, { force: true })
      throw error
    }
  }

  async install(token: string): Promise<InstalledWebExtension> {
    const waiting = this.#waiting.get(token)
    if (!waiting) throw new Error(`no package waits as ${token}`)
    try {
      const { archive, signed, read, language } = waiting
      await this.#store.install(archive, signed, read)
      return this.#store.list(language).find(({ id }) => id === signed.id) as InstalledWebExtension
    } finally {
      await this.drop(token)
    }
  }

  async drop(token: string): Promise<void> {
    const waiting = this.#waiting.get(token)
    this.#waiting.delete(token)
    waiting?.archive.close()
    if (waiting) await rm(waiting.file, { force: true })
  }

  #newAccess(id: string, { permissions, origins }: ReadManifest): readonly string[] | undefined {
    const before = this.#store.accessOf(id)
    if (!before) return undefined
    const had = new Set([...before.permissions, ...before.origins])
    return [...permissions, ...origins].filter((each) => !had.has(each))
  }
}
