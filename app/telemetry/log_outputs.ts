import { appLog } from '../../protocol/host_channels.ts'
import { isErrorLevel, type LogLevel, type LogRecord } from '../../protocol/log/log_record.ts'
import { tellHost } from '../platform/host_channels.ts'

/** Each message to the host costs the window more than all else of a line. What happens before an end is worth it. */
const filedTogetherMs = 50
/** Each entry of the console is also told to whoever drives the engine. */
const printedTogetherMs = 250
/** What the console takes costs far more than all else of a long line, and the files have it whole. */
const longestPrinted = 300

const consoleMethods = {
  trace: 'debug',
  debug: 'debug',
  info: 'info',
  warning: 'warn',
  error: 'error',
  fatal: 'error',
} as const satisfies Record<LogLevel, keyof Console>

/** Hands things on together: a moment after the first one, or with one that can't wait. */
class Batch<T> {
  readonly #delayMs: number
  readonly #handOn: (things: readonly T[]) => void
  #things: T[] = []
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(delayMs: number, handOn: (things: readonly T[]) => void) {
    this.#delayMs = delayMs
    this.#handOn = handOn
  }

  add(things: readonly T[], isUrgent: boolean): void {
    this.#things.push(...things)
    if (isUrgent) this.flush()
    else this.#timer ??= setTimeout(this.flush, this.#delayMs)
  }

  readonly flush = (): void => {
    clearTimeout(this.#timer)
    this.#timer = undefined
    const things = this.#things
    this.#things = []
    if (things.length > 0) this.#handOn(things)
  }
}

const isUrgent = (level: LogLevel) => level === 'warning' || isErrorLevel(level)

const filed = new Batch<LogRecord>(filedTogetherMs, (records) => tellHost(appLog.append, records))

export function fileRecords(records: readonly LogRecord[]): void {
  filed.add(
    records,
    records.some(({ level }) => isUrgent(level)),
  )
}

export const fileWaitingRecords = filed.flush

const printed = new Batch<readonly [LogLevel, string]>(printedTogetherMs, (all) => {
  let lines: string[] = []
  for (const [index, [level, line]] of all.entries()) {
    lines.push(line)
    const next = all[index + 1]
    if (next && consoleMethods[next[0]] === consoleMethods[level]) continue
    console[consoleMethods[level]](lines.join('\n'))
    lines = []
  }
})

/** In order, and what is alike in one entry. */
export function printLine(level: LogLevel, line: string): void {
  printed.add([[level, line.slice(0, longestPrinted)]], isUrgent(level))
}
