import { placesOf } from '../../protocol/error_kind.ts'
import type { LogEntry } from '../../protocol/host_channels.ts'
import { type AppLogLevel, type AppLogRecord, type AppLogSource, isErrorLevel } from './app_log_record.ts'
import { formatConsoleLogLine, formatFileEntry, formatJournalLine, printedLine } from './log_lines.ts'
import { LogRingBuffer } from './log_ring_buffer.ts'
import { withoutAddresses } from './log_sites.ts'
import { redactLogText } from './redact.ts'

export interface LogDetails {
  readonly scope?: string | undefined
  readonly source?: AppLogSource | undefined
  readonly error?: unknown
  readonly stackTrace?: string | undefined
  readonly context?: Readonly<Record<string, unknown>> | undefined
}

/** Where the lines go. */
export interface LogOutputs {
  print(level: AppLogLevel, line: string): void
  openFiles(): Promise<void>
  writeFiles(entries: readonly LogEntry[]): void
  /** Resolves when everything written so far is on the disk. */
  flushFiles(): Promise<void>
}

const keptRecords = 600
const keptErrors = 300
const waitingRecords = 900

/**
 * What every part of the browser reports: kept in memory, told to listeners, printed, written to the log files. These
 * must not become a second history: a message is an event word with numbers and names of ours after it, never an
 * address, a title, a file's name or anything else that a page or a person has written.
 */
export class AppLog {
  /** Everything below an error. */
  readonly recentRecords = new LogRingBuffer<AppLogRecord>(keptRecords)
  readonly recentErrors = new LogRingBuffer<AppLogRecord>(keptErrors)
  readonly #outputs: LogOutputs
  readonly #listeners = new Set<(record: AppLogRecord) => void>()
  #takeEnvironment: () => Readonly<Record<string, unknown>> = () => ({})
  /** Records that came before the files were open. */
  #waiting: AppLogRecord[] = []
  #files: 'closed' | 'open' | 'unavailable' = 'closed'
  #opening: Promise<void> | undefined
  #lastFlush: Promise<void> = Promise.resolve()

  constructor(outputs: LogOutputs) {
    this.#outputs = outputs
  }

  /** Says how things stand; asked for every error. */
  setEnvironmentSnapshot(take: () => Readonly<Record<string, unknown>>): void {
    this.#takeEnvironment = take
  }

  addListener(listener: (record: AppLogRecord) => void): void {
    this.#listeners.add(listener)
  }

  log(
    level: AppLogLevel,
    message: string,
    { scope, source = 'plover', error, stackTrace = placesOf(error), context }: LogDetails = {},
  ): void {
    const record: AppLogRecord = {
      timestamp: new Date(),
      level,
      source,
      message: redactLogText(message),
      scope,
      error,
      stackTrace: stackTrace && withoutAddresses(stackTrace),
      context: context && { ...context },
      environment: isErrorLevel(level) ? this.#takeEnvironment() : {},
    }
    const ring = isErrorLevel(level) ? this.recentErrors : this.recentRecords
    ring.add(record)
    for (const listener of [...this.#listeners]) ignoringFailure(() => listener(record))
    ignoringFailure(() => this.#outputs.print(level, printedLine(formatConsoleLogLine(record), error)))
    if (this.#files === 'open') this.#write(record)
    else if (this.#files === 'closed') this.#wait(record)
  }

  debug(message: string, scope: string, details: Pick<LogDetails, 'error' | 'stackTrace'> = {}): void {
    this.log('debug', message, { ...details, scope })
  }

  /** Opens the log files once; until then records wait. */
  openLogFiles(): Promise<void> {
    this.#opening ??= this.#outputs.openFiles().then(
      () => {
        this.#files = 'open'
        for (const record of this.#waiting) this.#write(record)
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
  #wait(record: AppLogRecord): void {
    if (this.#waiting.length === waitingRecords) {
      const oldestBelowError = this.#waiting.findIndex(({ level }) => !isErrorLevel(level))
      this.#waiting.splice(Math.max(oldestBelowError, 0), 1)
    }
    this.#waiting.push(record)
  }

  #write(record: AppLogRecord): void {
    const isError = isErrorLevel(record.level)
    const entries: LogEntry[] = []
    ignoringFailure(() => entries.push({ file: 'events', text: formatJournalLine(record), atOnce: isError }))
    ignoringFailure(() =>
      entries.push({
        file: isError ? 'error' : 'info',
        text: formatFileEntry(record),
        atOnce: isError || record.level === 'warning',
      }),
    )
    ignoringFailure(() => this.#outputs.writeFiles(entries))
  }
}

/** The log must not fail whoever uses it. */
function ignoringFailure(step: () => void): void {
  try {
    step()
  } catch {}
}
