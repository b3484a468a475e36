import { apply, bare, keys, textOf } from './built_ins.ts'

type Fields = Readonly<Record<string, unknown>>

const createElement = Document.prototype.createElement
const append = Node.prototype.appendChild
const setAttribute = Element.prototype.setAttribute
const setText = Object.getOwnPropertyDescriptor(Node.prototype, 'textContent')?.set as () => void

/** With its parent first, which may be null, or without one: then it goes where the document keeps such elements. */
export function addElement(first: unknown, second?: unknown, third?: unknown): HTMLElement {
  const hasParent = typeof first !== 'string'
  const name = textOf(hasParent ? second : first)
  const fields: Fields = bare({ ...((hasParent ? third : second) as Fields | undefined) })
  const element = apply(createElement, document, [name]) as HTMLElement
  const names = keys(fields)
  for (let index = 0; index < names.length; index++) {
    const field = names[index] as string
    if (field === 'textContent') apply(setText, element, [fields[field]])
    else apply(setAttribute, element, [field, textOf(fields[field])])
  }
  const isOfHead = name === 'script' || name === 'style' || name === 'link' || name === 'meta'
  const usual = (isOfHead ? document.head : document.body) ?? document.documentElement
  apply(append, hasParent && first ? first : usual, [element])
  return element
}
