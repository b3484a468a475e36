import { createWriteStream } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { type Entry, openPromise, type ZipFile } from 'yauzl'

import { UnusablePackageError } from './unusable_package.ts'

/** Far more than any extension has, and less than fills a disk. */
const mostBytes = 1024 ** 3
const mostFiles = 50_000
const longestText = 8 * 1024 * 1024

/** Archives that somebody has packed by hand often hold the folder itself, and beside it what a system has added. */
function belowManifest(entries: ReadonlyMap<string, Entry>): ReadonlyMap<string, Entry> {
  if (entries.has('manifest.json')) return entries
  const manifests = [...entries.keys()].filter((name) => /^[^/]+\/manifest\.json$/.test(name))
  const [folder = ''] = manifests.length === 1 ? (manifests[0] as string).split('manifest.json') : []
  const inFolder = [...entries].filter(([name]) => name.startsWith(folder))
  return new Map(inFolder.map(([name, entry]) => [name.slice(folder.length), entry]))
}

/** The files of a package, read where they are. */
export class PackageArchive {
  readonly #zip: ZipFile
  readonly #entries: ReadonlyMap<string, Entry>

  private constructor(zip: ZipFile, entries: ReadonlyMap<string, Entry>) {
    this.#zip = zip
    this.#entries = entries
  }

  static async open(path: string): Promise<PackageArchive> {
    const zip = await openPromise(path, { autoClose: false }).catch((error: Error) => {
      throw new UnusablePackageError(error.message)
    })
    try {
      const entries = new Map<string, Entry>()
      let bytes = 0
      for await (const entry of zip.eachEntry()) {
        bytes += entry.uncompressedSize
        if (bytes > mostBytes || entries.size > mostFiles) throw new RangeError('the package is too large')
        if (!entry.fileName.endsWith('/')) entries.set(entry.fileName, entry)
      }
      return new PackageArchive(zip, belowManifest(entries))
    } catch (error) {
      zip.close()
      throw new UnusablePackageError(
        (error as Error).message,
        error instanceof RangeError ? 'tooLarge' : 'unreadable',
      )
    }
  }

  close(): void {
    this.#zip.close()
  }

  async read(name: string): Promise<Buffer | undefined> {
    const entry = this.#entries.get(name.replace(/^\.?\/+/, ''))
    if (!entry || entry.uncompressedSize > longestText) return undefined
    return buffer(await this.#zip.openReadStreamPromise(entry))
  }

  /** Into a folder that is empty. What the store or a system has added stays out: the engine refuses it. */
  async unpack(folder: string): Promise<void> {
    for (const [name, entry] of this.#entries) {
      if (/^(_metadata|__MACOSX)\//.test(name)) continue
      const file = join(folder, name)
      await mkdir(dirname(file), { recursive: true })
      // Neither the rights nor the links of the archive: everything is a plain file.
      await pipeline(await this.#zip.openReadStreamPromise(entry), createWriteStream(file, { flags: 'wx' }))
    }
  }
}
