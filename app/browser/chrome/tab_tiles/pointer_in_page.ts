import { addTabPageService } from '../../tabs/page_services.ts'

const listeners = new Set<() => void>()
const tell = () => {
  for (const listener of listeners) listener()
}

addTabPageService(() => ({
  onWebViewCreated(view) {
    for (const sign of ['pointer', 'pointerCame']) view.onPageMessage(sign, tell)
  },
}))

/** The engine doesn't tell the window that a pointer has gone from it straight to a page. Returns what ends listening. */
export function onPointerInPage(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
