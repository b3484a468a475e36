/** Runs first in the engine's viewer of a page view, in its own world and in ours. */
import { limitDocumentViewer, openBehind } from './extensions/limit_document_viewer.ts'

declare const isMac: boolean

const { chrome } = globalThis as unknown as { readonly chrome?: { readonly tabs?: unknown } }

if (chrome?.tabs) limitDocumentViewer(chrome)
// Only in our world a script may open a tab that stays behind.
else
  addEventListener(openBehind, ({ detail: href }: CustomEventInit<string>) => {
    const link = Object.assign(document.createElement('a'), { href, rel: 'noopener' })
    link.dispatchEvent(new MouseEvent('click', { ctrlKey: !isMac, metaKey: isMac }))
  })
