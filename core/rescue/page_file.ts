import { closeSync, fstatSync, openSync, readFileSync, readSync } from 'node:fs'

/** All our databases have pages of this size. */
export const pageSize = 4096
const frameHeaderSize = 24
const logHeaderSize = 32
/** Pages that belong together mostly lie together. */
const pagesAtOnce = 64
const keptParts = 64

/**
 * The pages of a database file, each as its log has last committed it. SQLite itself opens no file whose first page is
 * damaged or whose end is missing, so this reads the documented format by itself, and changes nothing.
 */
export class PageFile {
  readonly #file: number
  readonly #log: Buffer
  readonly #newer = new Map<number, number>()
  /** What was read last, by its place. */
  readonly #parts = new Map<number, Buffer>()
  /** Pages on which a long row was found to go on. */
  readonly continuing = new Set<number>()
  /** Also of pages that have been cut off. */
  readonly count: number

  constructor(path: string) {
    this.#log = readLog(`${path}-wal`)
    this.#file = openSync(path, 'r')
    const committed = this.#readCommits()
    const stored = Math.ceil(fstatSync(this.#file).size / pageSize)
    const told = this.page(1)?.readUInt32BE(28) ?? 0
    // A damaged first page may tell any number.
    this.count = committed || (told < stored * 100 ? Math.max(told, stored) : stored)
  }

  /** None when the file has no such page any more. */
  page(number: number): Buffer | undefined {
    const inLog = this.#newer.get(number)
    if (inLog !== undefined) return this.#log.subarray(inLog, inLog + pageSize)
    const part = this.#partAt(Math.floor((number - 1) / pagesAtOnce))
    const at = ((number - 1) % pagesAtOnce) * pageSize
    return at + pageSize > part.length ? undefined : part.subarray(at, at + pageSize)
  }

  #partAt(place: number): Buffer {
    const known = this.#parts.get(place)
    if (known) return known
    const bytes = Buffer.allocUnsafeSlow(pagesAtOnce * pageSize)
    const part = bytes.subarray(0, readSync(this.#file, bytes, 0, bytes.length, place * bytes.length))
    this.#parts.set(place, part)
    const [oldest] = this.#parts.keys()
    if (this.#parts.size > keptParts && oldest !== undefined) this.#parts.delete(oldest)
    return part
  }

  close(): void {
    closeSync(this.#file)
  }

  /** Answers how many pages the last commit has left. */
  #readCommits(): number {
    const log = this.#log
    const salt = log.subarray(16, 24)
    let pending: (readonly [page: number, at: number])[] = []
    let count = 0
    for (let at = logHeaderSize; at + frameHeaderSize + pageSize <= log.length; ) {
      // What follows is left from an earlier round of the log.
      if (!log.subarray(at + 8, at + 16).equals(salt)) break
      pending.push([log.readUInt32BE(at), at + frameHeaderSize])
      const countAfterCommit = log.readUInt32BE(at + 4)
      if (countAfterCommit > 0) {
        for (const [page, place] of pending) this.#newer.set(page, place)
        pending = []
        count = countAfterCommit
      }
      at += frameHeaderSize + pageSize
    }
    return count
  }
}

function readLog(path: string): Buffer {
  try {
    return readFileSync(path)
  } catch {
    return Buffer.alloc(0)
  }
}
