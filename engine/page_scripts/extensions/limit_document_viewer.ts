import { replaceForGood } from './replace.ts'

interface Destination {
  readonly url: string
  /** Whether the person goes there at once. */
  readonly active?: boolean
}

export const openBehind = 'vexlan-open-behind'

/**
 * The engine's viewer shows the PDFs inside pages. It knows no tabs but the engine's: links would do nothing there, or open a
 * window that isn't ours.
 */
export function limitDocumentViewer(chrome: object): void {
  const create = ({ url, active = true }: Destination) => {
    if (active) open(url, '_blank', 'noopener')
    else dispatchEvent(new CustomEvent(openBehind, { detail: url }))
  }
  const update = (_: number, { url }: Destination) => void open(url, '_top')
  replaceForGood(chrome, 'tabs', { create, update })
  replaceForGood(chrome, 'windows', { create })
  // Whether scripts of documents run.
  const get = (_: unknown, answer: (value: object) => void) => answer({ setting: 'block' })
  replaceForGood(chrome, 'contentSettings', { javascript: { get } })
}
