import { copyFile, mkdir, readdir, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'

export function materialFolderOf(dbPath: string): string {
  return join(dirname(dbPath), 'learning_materials')
}

/** The files that people learn from, as copies of our own: theirs may move or change. */
export class MaterialFiles {
  readonly #folder: () => string

  constructor(folder: () => string) {
    this.#folder = folder
  }

  pathOf(materialId: string): string {
    return join(this.#folder(), materialId)
  }

  async take(path: string, materialId: string): Promise<string> {
    await mkdir(this.#folder(), { recursive: true })
    const own = this.pathOf(materialId)
    await copyFile(path, own)
    return own
  }

  async forget(materialIds: readonly string[]): Promise<void> {
    await Promise.all(materialIds.map((id) => rm(this.pathOf(id), { force: true })))
  }

  /** What a crash has left between the file and its row. */
  async forgetAllBut(materialIds: ReadonlySet<string>): Promise<void> {
    const stored = await readdir(this.#folder()).catch(() => [])
    await this.forget(stored.filter((id) => !materialIds.has(id)))
  }
}
