import { glassModalStack } from '../../../design/overlays/overlay_stack.ts'
import type { PdfView } from './pdf_view.ts'

/** Control+] turns the pages clockwise, and Control+[ back. The answer ends it. */
export function followTurnKeys(view: PdfView): () => void {
  const ending = new AbortController()
  const turn = (event: KeyboardEvent) => {
    const { key, ctrlKey, altKey, metaKey, defaultPrevented } = event
    if (!/^[[\]]$/.test(key) || !ctrlKey || altKey || metaKey || defaultPrevented || glassModalStack.top)
      return
    event.preventDefault()
    view.turn(key === ']' ? 'clockwise' : 'back')
  }
  addEventListener('keydown', turn, { signal: ending.signal })
  return () => ending.abort()
}
