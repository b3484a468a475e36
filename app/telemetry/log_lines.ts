import { errorKind } from '../../protocol/error_kind.ts'
import type { AppLogLevel, AppLogRecord, AppLogSource } from './app_log_record.ts'
import { logErrorText } from './log_error_text.ts'
import { redactLogValue } from './redact.ts'

const filedStackLines = 24

function levelWord(level: AppLogLevel): string {
  return level === 'warning' ? 'WARN' : level.toUpperCase()
}

function sourceWord(source: AppLogSource): string {
  return source.toUpperCase()
}

/** `2026-01-31T23:59:59.123` by the clock on the wall. */
function localTime(time: Date): string {
  return new Date(time.getTime() - time.getTimezoneOffset() * 60_000).toISOString().slice(0, -1)
}

function scopeTag(scope = ''): string {
  return scope.trim() && `[${scope.trim()}] `
}

function filedStack(stackTrace: string): string[] {
  return stackTrace.split('\n').slice(0, filedStackLines)
}

/** One line of the journal. Throws when the context holds what JSON can't say. */
export function formatJournalLine({
  timestamp,
  level,
  source,
  message,
  scope,
  error,
  stackTrace,
  context,
}: AppLogRecord): string {
  const line = {
    timestamp: timestamp.toISOString(),
    level: levelWord(level),
    source: sourceWord(source),
    message,
    scope,
    error: errorKind(error),
    stackTrace: stackTrace && filedStack(stackTrace).join('\n'),
    context,
  }
  return JSON.stringify(line, redactLogValue)
}

export function formatFileLogLine({ source, scope, message }: AppLogRecord): string {
  return `[${sourceWord(source)}] ${scopeTag(scope)}${message}`
}

/** What the text files say of a record, over several lines. */
export function formatFileEntry(record: AppLogRecord): string {
  const { timestamp, level, error, stackTrace } = record
  const lines = [`${localTime(timestamp)} [${levelWord(level)}] ${formatFileLogLine(record)}`]
  const kind = errorKind(error)
  if (kind) lines.push(`  error: ${kind}`)
  if (stackTrace) lines.push(...filedStack(stackTrace).map((line) => `  ${line}`))
  return lines.join('\n')
}

export function formatConsoleLogLine({ timestamp, level, source, scope, message }: AppLogRecord): string {
  const time = localTime(timestamp).slice(-12)
  return `[${time}] [${sourceWord(source)}] [${levelWord(level)}] ${scopeTag(scope)}${message}`
}

/** The console takes one line for a record, and never a stack trace. It keeps nothing, so it may say what went wrong. */
export function printedLine(line: string, error: unknown): string {
  return error === undefined
    ? onOneLine(line)
    : `${onOneLine(line)} | error: ${onOneLine(logErrorText(error))}`
}

function onOneLine(text: string): string {
  // Without the look behind, a long run of blanks would be tried from each of them.
  return text.replace(/(?<![ \t])[ \t]*\r?\n[ \t]*/g, ' ')
}
