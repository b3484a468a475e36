import { bare, clone, keys, parseJson, textOf } from './built_ins.ts'
import type { ScriptLink } from './link.ts'

type Changed = (name: string, before: unknown, now: unknown, isRemote: boolean) => void

/** A script's values, at hand from its first line on. */
export function openValues(link: ScriptLink) {
  const values: Record<string, unknown> = bare({})
  const listeners: Record<string, { readonly name: string; readonly changed: Changed } | undefined> = bare({})
  let lastListener = 0

  const stored = link.beginning.values
  const names = keys(stored)
  for (let index = 0; index < names.length; index++) {
    const name = names[index] as string
    values[name] = parse(stored[name] as string)
  }

  const put = (name: string, value: unknown, isRemote: boolean) => {
    const before = values[name]
    if (value === undefined) delete values[name]
    else values[name] = value
    for (const id in listeners) {
      const listener = listeners[id]
      if (listener?.name === name) listener.changed(name, clone(before), clone(value), isRemote)
    }
  }
  const change = (name: string, value: unknown, answered?: (error: string | null) => void) => {
    const kept = clone(value)
    put(name, kept, false)
    link.ask('SetValues', bare({ [name]: kept }), answered)
  }

  return {
    get: (name: unknown, otherwise: unknown): unknown => {
      const value = values[textOf(name)]
      return value === undefined ? otherwise : clone(value)
    },
    set: (name: unknown, value: unknown, answered?: (error: string | null) => void) =>
      change(textOf(name), value, answered),
    remove: (name: unknown, answered?: (error: string | null) => void) =>
      change(textOf(name), undefined, answered),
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
    take: (changes: Readonly<Record<string, string | null>>): void => {
      const changed = keys(changes)
      for (let index = 0; index < changed.length; index++) {
        const name = changed[index] as string
        const text = changes[name]
        put(name, typeof text === 'string' ? parse(text) : undefined, true)
      }
    },
  }
}

function parse(text: string): unknown {
  try {
    return parseJson(text)
  } catch {
    return undefined
  }
}
