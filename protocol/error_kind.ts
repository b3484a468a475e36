import { CommonErrorKind } from './faults.ts'
import { OperationError } from './wire/wire.ts'

/**
 * What kind of error it is, in the words of whoever declared it. Never its text: that quotes the address, the file or
 * the answer that was the trouble. Nothing for an error that is only a text.
 */
export function errorKind(error: unknown): string | undefined {
  const kind = kindsOf(error instanceof OperationError ? error.value : error).join(' ')
  return kind === '' ? undefined : kind
}

function kindsOf(value: unknown): readonly string[] {
  if (typeof value !== 'object' || value === null) return []
  const fields = value as Readonly<Record<string, unknown>>
  if ('union' in fields && 'tag' in fields)
    return [`${fields.union}.${fields.tag}`, ...kindsOf(fields.field0)]
  if (CommonErrorKind.is(fields.kind)) {
    return [...kindsOf(fields.kind), ...word((fields.fault as { errorCode?: unknown }).errorCode)]
  }
  if (!(value instanceof Error)) return []
  return [...word(fields.name), ...word(fields.code), ...word(fields.errcode)]
}

/** Names and numbers that a program gives to its errors, and no sentence. */
function word(value: unknown): readonly string[] {
  return /^\w{1,60}$/.test(String(value ?? '')) ? [String(value)] : []
}

/** The lines of an error's stack that name places. The first ones hold its text. */
export function placesOf(error: unknown): string | undefined {
  const places = error instanceof Error ? error.stack?.match(/^ {4}at .*$/gm) : undefined
  return places?.join('\n')
}
