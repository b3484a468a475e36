/** What the assistant has the window do with the page that it adapts. */
import { type AdaptationFailure, adaptationTools } from '../../../../protocol/adaptation.ts'
import { scriptsInTabProvider } from '../../../browser/userscripts/api/script_pages.ts'
import { store } from '../../../platform/store.ts'
import { addWindowTool } from '../../tools/window_tools.ts'
import { bringToPage, openAnew } from './show_adaptation.ts'

interface ShowWish {
  readonly tabId: string
  readonly isStuck?: boolean
}

addWindowTool(adaptationTools.show, async ({ tabId, isStuck }: ShowWish) => {
  if (isStuck) return openAnew(tabId)
  const shown = await bringToPage(tabId)
  if (shown) return shown
  throw new Error(
    'the page would have to be loaded anew, and the person has typed something that they want to keep',
  )
})

addWindowTool(
  adaptationTools.failures,
  async ({
    tabId,
    sessionId,
  }: {
    readonly tabId: string
    readonly sessionId: string
  }): Promise<AdaptationFailure[]> =>
    store
      .get(scriptsInTabProvider)(tabId)
      .failedRuns.flatMap(({ scriptId, error }) => (scriptId.startsWith(sessionId) ? error : [])),
)
