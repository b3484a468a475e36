import { isErrorLevel, type LogRecord } from '../../protocol/log/log_record.ts'
import { levelWord, localTime, scopeTag, sourceWord } from '../../protocol/log/log_words.ts'
import type { LogEntry } from './log_files.ts'

const filedStackLines = 24

/** What each file gets of a record. */
export function logEntries(record: LogRecord): readonly LogEntry[] {
  const isError = isErrorLevel(record.level)
  return [
    { file: 'events', text: journalLine(record), atOnce: isError },
    {
      file: isError ? 'error' : 'info',
      text: fileEntry(record),
      atOnce: isError || record.level === 'warning',
    },
  ]
}

/** One line of the journal. */
export function journalLine(record: LogRecord): string {
  const { timestampMs, level, source, message, scope, error, stackTrace, context } = record
  const line = JSON.stringify({
    timestamp: new Date(timestampMs).toISOString(),
    level: levelWord(level),
    source: sourceWord(source),
    message,
    scope,
    error,
    stackTrace: stackTrace && filedStack(stackTrace).join('\n'),
  })
  return context === undefined ? line : `${line.slice(0, -1)},"context":${context}}`
}

/** What the text files say of a record, over several lines. */
export function fileEntry({
  timestampMs,
  level,
  source,
  scope,
  message,
  error,
  stackTrace,
}: LogRecord): string {
  const lines = [
    `${localTime(timestampMs)} [${levelWord(level)}] [${sourceWord(source)}] ${scopeTag(scope)}${message}`,
  ]
  if (error) lines.push(`  error: ${error}`)
  if (stackTrace) lines.push(...filedStack(stackTrace).map((line) => `  ${line}`))
  return lines.join('\n')
}

function filedStack(stackTrace: string): string[] {
  return stackTrace.split('\n').slice(0, filedStackLines)
}
