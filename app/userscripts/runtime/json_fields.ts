import { FormatError } from '../../platform/format_error.ts'

/** Reads the members of one JSON object. A missing or mistyped one fails the whole answer. */
export class JsonFields {
  readonly #object: Readonly<Record<string, unknown>>

  constructor(value: unknown) {
    if (typeof value !== 'object' || value === null || Array.isArray(value)) {
      throw new FormatError(`no JSON object: ${JSON.stringify(value)}`)
    }
    this.#object = value as Record<string, unknown>
  }

  text(key: string): string {
    return this.optionalText(key) ?? this.#refuse(key)
  }

  optionalText(key: string): string | undefined {
    return this.#read(key, (value) => typeof value === 'string')
  }

  flag(key: string): boolean {
    return this.optionalFlag(key) ?? false
  }

  optionalFlag(key: string): boolean | undefined {
    return this.#read(key, (value) => typeof value === 'boolean')
  }

  integer(key: string): number {
    return this.#read(key, Number.isInteger) ?? this.#refuse(key)
  }

  optionalNumber(key: string): number | undefined {
    return this.#read(key, (value) => typeof value === 'number')
  }

  list<T>(key: string, read: (item: unknown) => T): T[] {
    return this.optionalList(key, read) ?? this.#refuse(key)
  }

  optionalList<T>(key: string, read: (item: unknown) => T): T[] | undefined {
    return this.#read<unknown[]>(key, Array.isArray)?.map(read)
  }

  object(key: string): JsonFields {
    return new JsonFields(this.#object[key])
  }

  /** The members of an object whose keys only its owner knows; none of them when it is absent. */
  table<T>(key: string, read: (item: unknown) => T): Readonly<Record<string, T>> {
    const value = this.#object[key] ?? {}
    if (typeof value !== 'object' || Array.isArray(value)) return this.#refuse(key)
    return Object.fromEntries(Object.entries(value).map(([name, item]) => [name, read(item)]))
  }

  #read<T>(key: string, isRight: (value: unknown) => boolean): T | undefined {
    const value = this.#object[key] ?? undefined
    if (value !== undefined && !isRight(value)) this.#refuse(key)
    return value as T | undefined
  }

  #refuse(key: string): never {
    throw new FormatError(`"${key}" is ${JSON.stringify(this.#object[key])}`)
  }
}

export function jsonText(value: unknown): string {
  if (typeof value !== 'string') throw new FormatError(`no text: ${JSON.stringify(value)}`)
  return value
}
