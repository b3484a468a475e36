import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { errorKind } from '../../protocol/error_kind.ts'

type LogFile = 'events' | 'error' | 'info'

export interface LogEntry {
  readonly file: LogFile
  readonly text: string
  /** Written to the disk now, with all that waits before it. */
  readonly atOnce: boolean
}

interface FileRules {
  readonly name: string
  readonly keptRotatedFiles: number
  readonly flushEveryMs: number
}

const rules: Record<LogFile, FileRules> = {
  events: { name: 'events.jsonl', keptRotatedFiles: 3, flushEveryMs: 2000 },
  error: { name: 'error.log', keptRotatedFiles: 10, flushEveryMs: 500 },
  info: { name: 'info.log', keptRotatedFiles: 5, flushEveryMs: 2000 },
}

const waitingEntries = 2000
const fullFileBytes = 1_048_576
const checkSizeEveryMs = 60_000
/** Lies beside logs that name no page. Without it they are from a version that wrote down every address. */
const namelessMark = 'names_no_pages'
const rotatedName = /^\d{4}(-\d\d){5}-\d{3}\.log$/

/** The log files below one folder, each in a folder of its own with what was rotated out. */
export class LogFiles {
  readonly #folder: string
  #files: Readonly<Record<LogFile, RotatingFile>> | undefined

  constructor(folder: string) {
    this.#folder = folder
  }

  /** Throws when they can't be written. A window that has loaded anew goes on with the same files. */
  open(): void {
    if (this.#files) return
    if (!existsSync(join(this.#folder, namelessMark))) this.#startAnew()
    const files = {
      events: new RotatingFile(join(this.#folder, 'events'), rules.events),
      error: new RotatingFile(join(this.#folder, 'error'), rules.error),
      info: new RotatingFile(join(this.#folder, 'info'), rules.info),
    }
    try {
      for (const file of Object.values(files)) file.open()
    } catch (error) {
      for (const file of Object.values(files)) file.close()
      throw error
    }
    this.#files = files
    process.once('exit', this.close)
  }

  append(entries: readonly LogEntry[]): void {
    for (const { file, text, atOnce } of entries) this.#files?.[file].add(text, atOnce)
  }

  flush(): void {
    for (const file of Object.values(this.#files ?? {})) {
      file.flush()
      file.rotateWhenFull()
    }
  }

  /** Deletes every log. What comes later begins new files. */
  clear(): void {
    for (const file of Object.values(this.#files ?? {})) file.drop()
    this.#startAnew()
  }

  #startAnew(): void {
    rmSync(this.#folder, { recursive: true, force: true })
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 })
    writeFileSync(join(this.#folder, namelessMark), '')
  }

  readonly close = (): void => {
    process.off('exit', this.close)
    for (const file of Object.values(this.#files ?? {})) file.close()
    this.#files = undefined
  }
}

/**
 * Collects entries and appends them together. It writes synchronously: an error is on the disk before whatever it
 * reports can end the process.
 */
class RotatingFile {
  readonly #folder: string
  readonly #path: string
  readonly #keptRotatedFiles: number
  readonly #flushEveryMs: number
  #timers: readonly NodeJS.Timeout[] = []
  #waiting: string[] = []

  constructor(folder: string, { name, keptRotatedFiles, flushEveryMs }: FileRules) {
    this.#folder = folder
    this.#path = join(folder, name)
    this.#keptRotatedFiles = keptRotatedFiles
    this.#flushEveryMs = flushEveryMs
  }

  open(): void {
    this.#append('')
    this.rotateWhenFull()
    this.#timers = [
      setInterval(() => this.flush(), this.#flushEveryMs).unref(),
      setInterval(() => this.rotateWhenFull(), checkSizeEveryMs).unref(),
    ]
  }

  add(text: string, atOnce: boolean): void {
    this.#waiting.push(`${text}\n`)
    if (atOnce || this.#waiting.length > waitingEntries) this.flush()
  }

  drop(): void {
    this.#waiting = []
  }

  /** What can't be written now waits for the next time, as much as there is room for. */
  flush(): void {
    try {
      this.#writeWaiting()
    } catch {
      this.#waiting = this.#waiting.slice(-waitingEntries)
    }
  }

  close(): void {
    this.#timers.forEach(clearInterval)
    try {
      this.#writeWaiting()
    } catch (error) {
      console.error(`Failed to flush buffer before closing the logger: ${errorKind(error)}`)
    }
  }

  #writeWaiting(): void {
    if (this.#waiting.length === 0) return
    this.#append(this.#waiting.join(''))
    this.#waiting = []
  }

  /** The folder may have been cleared away while the browser runs. */
  #append(text: string): void {
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 })
    appendFileSync(this.#path, text, { mode: 0o600 })
  }

  rotateWhenFull(): void {
    try {
      const size = statSync(this.#path, { throwIfNoEntry: false })?.size ?? 0
      if (size <= fullFileBytes) return
      renameSync(this.#path, this.#freeRotatedPath())
      this.#removeOldFiles()
    } catch (error) {
      console.error(`Failed to rotate a log file: ${errorKind(error)}`)
    }
  }

  #freeRotatedPath(): string {
    let timeMs = Date.now()
    while (existsSync(join(this.#folder, nameAt(timeMs)))) timeMs++
    return join(this.#folder, nameAt(timeMs))
  }

  /** By their age: names in local time repeat an hour in autumn and jump when the person travels. */
  #removeOldFiles(): void {
    const rotated = readdirSync(this.#folder)
      .filter((name) => rotatedName.test(name))
      .map((name) => join(this.#folder, name))
      .map((path) => ({ path, writtenAtMs: statSync(path).mtimeMs }))
      .sort((a, b) => b.writtenAtMs - a.writtenAtMs)
    for (const { path } of rotated.slice(this.#keptRotatedFiles)) {
      try {
        rmSync(path)
      } catch (error) {
        console.error(`Failed to delete file: ${errorKind(error)}`)
      }
    }
  }
}

/** `2026-01-31-23-59-59-123.log` by the clock on the wall. */
function nameAt(timeMs: number): string {
  const local = new Date(timeMs - new Date(timeMs).getTimezoneOffset() * 60_000)
  return `${local.toISOString().slice(0, -1).replace(/[T:.]/g, '-')}.log`
}
