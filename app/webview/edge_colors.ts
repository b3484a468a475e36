import type { EdgeColors } from '../../protocol/page_reports.ts'
import type { VexlanWebViewController } from './page_view.ts'

/** Tells the colours at a page's top and bottom edge, now and whenever they change. The answer ends it. */
export function observeEdgeColors(
  view: VexlanWebViewController,
  listener: (colors: EdgeColors) => void,
): () => void {
  const stopListening = view.onPageMessage('edgeColors', (colors) => listener(colors as EdgeColors))
  // Each new document asks by itself whether somebody looks. The one that is there now is told.
  const stopAnswering = view.onPageMessage('observesEdgeColors', () => true)
  const tell = (isObserved: boolean) => view.askPage('observeEdgeColors', isObserved).catch(() => {})
  void tell(true)
  return () => {
    stopListening()
    stopAnswering()
    void tell(false)
  }
}
