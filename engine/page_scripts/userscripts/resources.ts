import { apply, bare, textOf } from './built_ins.ts'
import type { ScriptLink } from './link.ts'

const decoder = new TextDecoder()
const { decode } = TextDecoder.prototype
const { fromBase64 } = Uint8Array

/** The files that a script names in its head. */
export function openResources({ beginning: { resources } }: ScriptLink) {
  const find = (name: unknown) => bare({ ...resources })[textOf(name)]
  return {
    text(name: unknown) {
      const found = find(name)
      return found && apply(decode, decoder, [apply(fromBase64, Uint8Array, [found.base64])])
    },
    url(name: unknown) {
      const found = find(name)
      return found && `data:${found.type || 'application/octet-stream'};base64,${found.base64}`
    },
  }
}
