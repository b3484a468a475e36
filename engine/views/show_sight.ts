import type { PageSight } from '../../protocol/page_reports.ts'
import type { LiveView } from './live_view.ts'

/** Moves what a person sees of the page, also within its viewport, where no script gets. */
export async function showSight(view: LiveView, rect: PageSight, pageScaleFactor?: number): Promise<void> {
  const root = await view.worlds.rootElement()
  if (!root) return
  const { session, objectId } = root
  // Sent in one go, so that no frame is drawn with one of them alone.
  await Promise.all([
    pageScaleFactor && session.send('Emulation.setPageScaleFactor', { pageScaleFactor }),
    session.send('DOM.scrollIntoViewIfNeeded', { objectId, rect }),
    session.send('Runtime.releaseObject', { objectId }),
  ])
}
