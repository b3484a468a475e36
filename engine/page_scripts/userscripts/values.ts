import { bare, defineProperty, isArray, keys, parseJson, textOf } from './built_ins.ts'
import type { ScriptLink } from './link.ts'
import { toJson } from './to_json.ts'

type Changed = (name: string, before: unknown, now: unknown, isRemote: boolean) => void

type Answered = (error: string | null) => void

/** A script's values, at hand from its first line on. */
export function openValues(link: ScriptLink) {
  /** As JSON from the moment when they are set: what is read today is what is read tomorrow. */
  const values: Record<string, string | undefined> = bare({ ...link.beginning.values })
  const listeners: Record<string, { readonly name: string; readonly changed: Changed } | undefined> = bare({})
  let lastListener = 0

  const put = (name: string, text: string | null, isRemote: boolean) => {
    const before = values[name]
    if (text === null) delete values[name]
    else values[name] = text
    // A listener may set the value again.
    if (before === (text ?? undefined)) return
    for (const id in listeners) {
      const listener = listeners[id]
      if (listener?.name === name) listener.changed(name, parse(before), parse(text), isRemote)
    }
  }
  const putAll = (changes: Readonly<Record<string, string | null>>, isRemote: boolean) => {
    const names = keys(changes)
    for (let index = 0; index < names.length; index++) {
      const name = names[index] as string
      put(name, changes[name] ?? null, isRemote)
    }
  }
  const changeAll = (changes: Record<string, unknown>, answered?: Answered) => {
    const texts: Record<string, string | null> = bare({})
    const names = keys(changes)
    for (let index = 0; index < names.length; index++) {
      const name = names[index] as string
      texts[name] = toJson(changes[name]) ?? null
    }
    // First, as a listener may fail.
    link.ask('SetValues', texts, answered)
    putAll(texts, false)
  }
  const change = (name: string, value: unknown, answered?: Answered) =>
    changeAll(bare({ [name]: value }), answered)
  const get = (name: unknown, otherwise: unknown): unknown => {
    const value = parse(values[textOf(name)])
    return value === undefined ? otherwise : value
  }

  return {
    get,
    set: (name: unknown, value: unknown, answered?: Answered) => change(textOf(name), value, answered),
    remove: (name: unknown, answered?: Answered) => change(textOf(name), undefined, answered),
    /** A list of names, or an object that has what counts where nothing is stored. */
    getSeveral: (wanted: object): object => {
      const found: Record<string, unknown> = {}
      const isList = isArray(wanted)
      const fields = keys(wanted)
      for (let index = 0; index < fields.length; index++) {
        const field = fields[index] as string
        const given = (wanted as Record<string, unknown>)[field]
        const name = isList ? textOf(given) : field
        const value = get(name, isList ? undefined : given)
        if (value !== undefined) defineProperty(found, name, openField(value))
      }
      return found
    },
    setSeveral: (given: object, answered?: Answered) => changeAll(bare({ ...given }), answered),
    removeSeveral: (names: readonly unknown[], answered?: Answered) => {
      const removed: Record<string, unknown> = bare({})
      for (let index = 0; index < names.length; index++) removed[textOf(names[index])] = undefined
      changeAll(removed, answered)
    },
    list: (): string[] => keys(values),
    listen: (name: unknown, changed: Changed): string => {
      const id = textOf(++lastListener)
      listeners[id] = { name: textOf(name), changed }
      return id
    },
    stopListening: (id: unknown): void => {
      delete listeners[textOf(id)]
    },
    /** Another tab has changed them. */
    take: (changes: Readonly<Record<string, string | null>>): void => putAll(changes, true),
  }
}

function parse(text: string | null | undefined): unknown {
  if (typeof text !== 'string') return undefined
  try {
    return parseJson(text)
  } catch {
    return undefined
  }
}

function openField(value: unknown): PropertyDescriptor {
  return bare({ value, configurable: true, enumerable: true, writable: true })
}
