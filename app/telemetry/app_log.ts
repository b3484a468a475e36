import {
  isErrorLevel,
  type LogDetails,
  type LogLevel,
  type LogRecord,
  logRecord,
} from '../../protocol/log/log_record.ts'
import { consoleLine, printedLine } from './console_line.ts'

/** Where the records go. */
export interface LogOutputs {
  print(level: LogLevel, line: string): void
  openFiles(): Promise<void>
  writeFiles(records: readonly LogRecord[]): void
  /** Resolves when everything written so far is on the disk. */
  flushFiles(): Promise<void>
}

const waitingRecords = 900

/**
 * What every part of the browser reports: printed, and written to the log files. These must not become a second
 * history: a message is an event word with numbers and names of ours after it, never an address, a title, a file's name
 * or anything else that a page or a person has written.
 */
export class AppLog {
  readonly #outputs: LogOutputs
  #takeEnvironment: () => LogRecord['environment'] = () => undefined
  /** Records that came before the files were open. */
  #waiting: LogRecord[] = []
  #files: 'closed' | 'open' | 'unavailable' = 'closed'
  #opening: Promise<void> | undefined
  #lastFlush: Promise<void> = Promise.resolve()

  constructor(outputs: LogOutputs) {
    this.#outputs = outputs
  }

  /** Says how things stand; asked for every error. */
  setEnvironmentSnapshot(take: () => LogRecord['environment']): void {
    this.#takeEnvironment = take
  }

  log(level: LogLevel, message: string, details: LogDetails = {}): void {
    const masked = logRecord(level, message, details)
    const record = isErrorLevel(level) ? { ...masked, environment: this.#takeEnvironment() } : masked
    ignoringFailure(() => this.#outputs.print(level, printedLine(consoleLine(record), details.error)))
    if (this.#files === 'open') ignoringFailure(() => this.#outputs.writeFiles([record]))
    else if (this.#files === 'closed') this.#wait(record)
  }

  /** Opens the log files once; until then records wait. */
  openLogFiles(): Promise<void> {
    this.#opening ??= this.#outputs.openFiles().then(
      () => {
        this.#files = 'open'
        this.#outputs.writeFiles(this.#waiting)
        this.#waiting = []
      },
      (error) => {
        this.#files = 'unavailable'
        this.#waiting = []
        this.#outputs.print('error', printedLine('log_file_output_unavailable fallback=console_only', error))
      },
    )
    return this.#opening
  }

  /** One after the other, and never failing. */
  flush(): Promise<void> {
    this.#lastFlush = this.#lastFlush
      .then(() => (this.#files === 'open' ? this.#outputs.flushFiles() : undefined))
      .catch(() => {})
    return this.#lastFlush
  }

  /** When too many wait, errors stay longest. */
  #wait(record: LogRecord): void {
    if (this.#waiting.length === waitingRecords) {
      const oldestBelowError = this.#waiting.findIndex(({ level }) => !isErrorLevel(level))
      this.#waiting.splice(Math.max(oldestBelowError, 0), 1)
    }
    this.#waiting.push(record)
  }
}

/** The log must not fail whoever uses it. */
function ignoringFailure(step: () => void): void {
  try {
    step()
  } catch {}
}
