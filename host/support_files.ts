import { mkdir, open, readdir, readFile, rename } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { supportFiles } from '../protocol/host_channels.ts'
import type { Channels } from './channels.ts'

/** The small text files of the support folder. */
export class SupportFiles {
  readonly #folder: string
  readonly #lastWrites = new Map<string, Promise<void>>()

  constructor(folder: string) {
    this.#folder = folder
  }

  /** None when there is no such file, or when it can't be read as text. */
  async read(name: string): Promise<string | undefined> {
    const path = this.#path(name)
    await this.#lastWrites.get(name)
    try {
      return new TextDecoder('utf-8', { fatal: true }).decode(await readFile(path))
    } catch {
      return undefined
    }
  }

  async readAllTexts(): Promise<Record<string, string>> {
    const names = (await readdir(this.#folder)).filter((name) => /^[\w-]+\.txt$/.test(name))
    const texts = await Promise.all(names.map(async (name) => [name, await this.read(name)] as const))
    return Object.fromEntries(texts.filter((each): each is [string, string] => each[1] !== undefined))
  }

  /** Writes of one file happen in the order asked for, so the newest value stays. */
  write(name: string, text: string): Promise<void> {
    const path = this.#path(name)
    const previous = this.#lastWrites.get(name) ?? Promise.resolve()
    const written = previous.then(() => replaceFile(path, text))
    const settled = written.catch(() => {})
    this.#lastWrites.set(name, settled)
    void settled.then(() => {
      if (this.#lastWrites.get(name) === settled) this.#lastWrites.delete(name)
    })
    return written
  }

  /** Resolves when every write asked for has ended. */
  async settle(): Promise<void> {
    await Promise.all(this.#lastWrites.values())
  }

  #path(name: string): string {
    if (!/^[\w-]+(\.(txt|json))?$/.test(name)) throw new Error(`not a support file: ${name}`)
    return join(this.#folder, name)
  }
}

/** A crash in the middle leaves the old content or the new one, never a part. */
export async function replaceFile(path: string, text: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  const file = await open(`${path}.new`, 'w', 0o600)
  try {
    await file.writeFile(text)
    await file.sync()
  } finally {
    await file.close()
  }
  await rename(`${path}.new`, path)
}

export function serveSupportFiles(channels: Channels, files: SupportFiles): void {
  channels.serve(supportFiles.read, (name) => files.read(name))
  channels.serve(supportFiles.write, ({ name, text }) => files.write(name, text))
}
