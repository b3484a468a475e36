import { pageViewEvents } from '../../protocol/page_views.ts'
import { ignoreIfGone } from './ignore_if_gone.ts'
import type { LiveView } from './live_view.ts'

const isEmpty = `document.readyState === 'loading' && !document.body?.hasChildNodes()`

/**
 * A connection may break off while a document arrives. The engine keeps what it has taken in by then, which may be
 * nothing, and calls the page loaded.
 */
export function tellOfBrokenDocuments(view: LiveView): void {
  const { session, targetId } = view
  let isWhole = true
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id === targetId) isWhole = false
  })
  session.on('Page.domContentEventFired', () => {
    isWhole = true
  })
  session.on('Page.frameStoppedLoading', async ({ frameId }) => {
    if (frameId !== targetId || isWhole) return
    const { address } = view
    const answer = await session
      .send('Runtime.evaluate', { expression: isEmpty, returnByValue: true })
      .catch(ignoreIfGone)
    const isSame = !isWhole && view.address === address
    if (isSame && answer?.result.value === true) view.tell(pageViewEvents.brokeOff, { url: address })
  })
}
