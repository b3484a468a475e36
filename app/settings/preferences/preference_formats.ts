import { ArgumentError, requireNonBlank } from '../../platform/misuse.ts'

/** How a value is stored. What is absent or can't be understood reads as the default. */
export interface PreferenceFormat<T, S> {
  decode(stored: S | undefined): T
  encode(value: T): S
}

/** The trimmed text, when it is one of those. */
export function checkArgumentOneOf(value: string, allowed: readonly string[], argument: string): string {
  const trimmed = requireNonBlank(value, argument)
  if (!allowed.includes(trimmed)) throw new ArgumentError(argument, `must be one of: ${allowed.join(', ')}`)
  return trimmed
}

export function asItIs<T>(otherwise: T): PreferenceFormat<T, T> {
  return { decode: (stored) => stored ?? otherwise, encode: (value) => value }
}

/** A text without a default: absent until it is set, and from then on there. */
export const optionalText: PreferenceFormat<string | undefined, string> = {
  decode: (stored) => stored,
  encode(value) {
    if (value === undefined) throw new ArgumentError('value', 'must not be empty')
    return value
  },
}

/** An enumeration, each member beside what stands for it in the store. */
export function memberOf<M extends string, S extends string | number>(
  storedMembers: Readonly<Record<M, S>>,
  otherwise: NoInfer<M>,
): PreferenceFormat<M, S> {
  const members = Object.keys(storedMembers) as M[]
  return {
    decode: (stored) => members.find((member) => storedMembers[member] === stored) ?? otherwise,
    encode: (member) => storedMembers[checkArgumentOneOf(member, members, 'value') as M],
  }
}

/** Only the opposite of the default, written exactly so, changes anything. */
export function switchText(otherwise: boolean): PreferenceFormat<boolean, string> {
  return {
    decode: (stored) => (stored === String(!otherwise) ? !otherwise : otherwise),
    encode: String,
  }
}

export function fractionText(otherwise: number): PreferenceFormat<number, string> {
  return {
    decode(stored) {
      const value = stored ? Number(stored) : Number.NaN
      return value >= 0 && value <= 1 ? value : otherwise
    },
    encode: String,
  }
}

/** The members of a JSON object; none of them when the text is anything else. */
export function parseJsonObject(text: string | undefined): Readonly<Record<string, unknown>> {
  try {
    const value: unknown = JSON.parse(text ?? '{}')
    return isObject(value) ? value : {}
  } catch {
    return {}
  }
}

export function isObject(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}
