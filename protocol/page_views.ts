import { URLRequest, VexlanWebViewSettings, VisitedHistoryUpdate, WebUri } from './web_view/web_view.ts'
import { bool, channelMethods, int64, record, text, type ValueOf } from './wire/wire.ts'

/**
 * What the window asks of the engine's half of its live pages, and what that half reports. Every method names its
 * view by the number that the window gave it.
 */
const method = channelMethods('net.vexlan.browser/page_views')
const viewId = int64
const ofView = record('View', { viewId })

export const VisitedHistory = record('VisitedHistory', {
  url: WebUri,
  title: text,
  isReload: bool,
  update: VisitedHistoryUpdate,
})
export type VisitedHistory = ValueOf<typeof VisitedHistory>

export const PageTitle = record('PageTitle', { url: WebUri, title: text })
export type PageTitle = ValueOf<typeof PageTitle>

/** From the window to the engine. */
export const pageViewCommands = {
  /**
   * Announces a view. Its element must load the address answered, once: no page ever has it, so the engine knows
   * the element's target by it. `opened` follows when everything is in place for the first request.
   */
  open: method('open', {
    takes: record('OpenView', { viewId, settings: VexlanWebViewSettings }),
    gives: text,
  }),
  close: method('close', { takes: ofView }),
  load: method('load', { takes: record('Load', { viewId, request: URLRequest }) }),
  readHistory: method('readHistory', { takes: ofView, gives: VisitedHistory }),
  readTitle: method('readTitle', { takes: ofView, gives: PageTitle }),
}

/** From the engine to the window. */
export const pageViewEvents = {
  opened: method('opened', { takes: ofView }),
}
