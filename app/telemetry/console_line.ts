import type { LogRecord } from '../../protocol/log/log_record.ts'
import { levelWord, localTime, scopeTag, sourceWord } from '../../protocol/log/log_words.ts'
import { maskLogText } from '../../protocol/log/mask.ts'
import { logErrorText } from './log_error_text.ts'

export function consoleLine({ timestampMs, level, source, scope, message }: LogRecord): string {
  const time = localTime(timestampMs).slice(-12)
  return `[${time}] [${sourceWord(source)}] [${levelWord(level)}] ${scopeTag(scope)}${message}`
}

/** The console takes one line for a record, and never a stack trace. It keeps nothing, so it says more of an error. */
export function printedLine(line: string, error: unknown): string {
  return error === undefined
    ? onOneLine(line)
    : `${onOneLine(line)} | error: ${onOneLine(maskLogText(logErrorText(error)))}`
}

function onOneLine(text: string): string {
  // Without the look behind, a long run of blanks would be tried from each of them.
  return text.replace(/(?<![ \t])[ \t]*\r?\n[ \t]*/g, ' ')
}
