import { appLog } from '../../protocol/host_channels.ts'
import { type LogDetails, type LogLevel, type LogRecord, logRecord } from '../../protocol/log/log_record.ts'
import type { Channels } from '../channels.ts'
import { LogFiles } from './log_files.ts'
import { logEntries } from './log_lines.ts'

/** The log of the window, and of the host itself, which outlives the window and tells how it ended. */
export class HostLog {
  readonly #files: LogFiles
  readonly #onRecord: (record: LogRecord) => void

  /** `onRecord` hears everything that is written. */
  constructor(folder: string, onRecord: (record: LogRecord) => void = () => {}) {
    this.#files = new LogFiles(folder)
    this.#onRecord = onRecord
  }

  serve(channels: Channels): void {
    channels.serve(appLog.open, () => this.#files.open())
    channels.serve(appLog.append, (records) => records.forEach(this.#add))
    channels.serve(appLog.flush, () => this.#files.flush())
    channels.serve(appLog.clear, () => this.#files.clear())
  }

  /** Never fails: most of what it is told has already gone wrong. */
  log(level: LogLevel, message: string, details: LogDetails): void {
    try {
      this.#files.open()
    } catch {}
    this.#add(logRecord(level, message, { source: 'kotlin', ...details }))
  }

  close(): void {
    this.#files.close()
  }

  readonly #add = (record: LogRecord): void => {
    this.#files.append(logEntries(record))
    this.#onRecord(record)
  }
}
