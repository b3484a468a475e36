import { errorKind } from '../../protocol/error_kind.ts'
import type { LogRecord } from '../../protocol/log/log_record.ts'
import { levelWord, localTime, scopeTag, sourceWord } from '../../protocol/log/log_words.ts'
import { maskLogText } from '../../protocol/log/mask.ts'

export function consoleLine({ timestampMs, level, source, scope, message }: LogRecord): string {
  const time = localTime(timestampMs).slice(-12)
  return `[${time}] [${sourceWord(source)}] [${levelWord(level)}] ${scopeTag(scope)}${message}`
}

/** The console takes one line for a record, and never a stack trace. */
export function printedLine(line: string, error: unknown): string {
  const told = error === undefined ? '' : ` | error: ${onOneLine(toldOnConsole(error))}`
  return onOneLine(line) + told
}

/** The engine's own errors say what was wrong in the program. The words of others come from servers and pages. */
const ownWords = [TypeError, RangeError, ReferenceError, SyntaxError]

function toldOnConsole(error: unknown): string {
  const isOwn = ownWords.some((type) => error instanceof type)
  return isOwn ? maskLogText(String(error)) : (errorKind(error) ?? typeof error)
}

function onOneLine(text: string): string {
  // Without the look behind, a long run of blanks would be tried from each of them.
  return text.replace(/(?<![ \t])[ \t]*\r?\n[ \t]*/g, ' ')
}
