/**
 * Runs first in the engine's viewer, which shows the PDFs inside pages. It knows no tabs but the engine's: links would do
 * nothing there, or open a window that isn't ours.
 */
import { replaceForGood } from './extensions/replace.ts'

declare const isMac: boolean

interface Destination {
  readonly url: string
  /** Whether the person goes there at once. */
  readonly active?: boolean
}

const openBehind = 'vexlan-open-behind'
const { chrome } = globalThis as unknown as { readonly chrome?: { readonly tabs?: unknown } }

function openBeside({ url, active = true }: Destination): void {
  if (active) open(url, '_blank', 'noopener')
  else dispatchEvent(new CustomEvent(openBehind, { detail: url }))
}

if (chrome?.tabs) {
  const update = (_: number, { url }: Destination) => void open(url, '_top')
  replaceForGood(chrome, 'tabs', { create: openBeside, update })
  replaceForGood(chrome, 'windows', { create: openBeside })
  // Whether scripts of documents run.
  const get = (_: unknown, answer: (value: object) => void) => answer({ setting: 'block' })
  replaceForGood(chrome, 'contentSettings', { javascript: { get } })
} else {
  // In our own world: only there may a script open a tab that stays behind.
  addEventListener(openBehind, ({ detail: href }: CustomEventInit<string>) => {
    const link = Object.assign(document.createElement('a'), { href, rel: 'noopener' })
    link.dispatchEvent(new MouseEvent('click', { ctrlKey: !isMac, metaKey: isMac }))
  })
}
