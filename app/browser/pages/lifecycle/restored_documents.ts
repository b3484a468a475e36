import type { UserScript } from '../../../../protocol/web_view/web_view.ts'
import { logWarning } from '../../../telemetry/app_logger.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { currentEntry } from '../../tabs/navigation_history.ts'
import { decodePageState, hasContent, type KeptDocument } from './kept_page_state.ts'
import { pageStateClient } from './page_state_client.ts'

const groupName = 'restored_documents'

/** What a document held is handed to that document alone: a frame of another site must not see it. */
const sayHello: UserScript = {
  source: "vexlan.send('documentOpened')",
  groupName,
  injectionTime: 'AT_DOCUMENT_START',
  forMainFrameOnly: false,
  allowedOriginRules: ['*'],
  contentWorld: { name: 'page' },
}

/**
 * Brings a woken tab's new page to where the last one stood. `prepared` resolves when its first document may come,
 * `given` when that has what was kept of it, or when there is nothing to give: until then nothing may take its place.
 */
export function restoreDocuments(tab: BrowserTabRuntime, view: VexlanWebViewController) {
  const { promise: given, resolve: end } = Promise.withResolvers<void>()
  const prepared = prepare(tab, view, end).catch((error) => {
    end()
    if (tab.isPrivate) return
    const scope = 'TabSessionPersistence'
    logWarning(`tab_webview_state_restore_failed tabId=${tab.id}`, { scope, error })
  })
  return { prepared, given }
}

async function prepare(
  tab: BrowserTabRuntime,
  view: VexlanWebViewController,
  onGiven: () => void,
): Promise<void> {
  const result = await pageStateClient.get(tab.id)
  const stored = result.outcome === 'success' ? result.value : undefined
  const url = currentEntry(tab.state.history)?.url ?? ''
  // A page may have changed its address since; another document of the site would have taken the place of this one.
  if (!stored || URL.parse(stored.sourceUrl ?? '')?.origin !== URL.parse(url)?.origin) return onGiven()
  const documents = decodePageState(stored)
  if (!documents.some(hasContent)) return onGiven()
  const main = documents.find(({ isMainFrame }) => isMainFrame)
  let inner = documents.filter((kept) => kept !== main && hasContent(kept))
  let isMainOpen = false

  const end = () => {
    forgetHandler()
    void view.removeUserScriptsByGroupName(groupName)
  }
  const restore = ({ scrollPlaces, fields }: KeptDocument, frameId: string) =>
    // The document may have gone again.
    view.askPage('restoreDocumentState', { scrollPlaces, fields }, frameId).catch(() => {})
  const forgetHandler = view.onPageMessage(
    'documentOpened',
    (_, { isMainFrame, url: openedUrl, frameId }) => {
      // Any site can have an empty frame, and all have the same address.
      if (openedUrl === 'about:blank') return
      if (isMainFrame) {
        if (isMainOpen || !main || openedUrl !== url) {
          if (!isMainOpen) void pageStateClient.clear(tab.id)
          onGiven()
          return end()
        }
        isMainOpen = true
        void restore(main, frameId).then(onGiven)
      } else {
        const found = inner.find((kept) => kept.url === openedUrl)
        if (found) void restore(found, frameId)
        inner = inner.filter((kept) => kept !== found)
      }
      if (inner.length === 0) end()
    },
  )
  await view.addUserScript(sayHello)
}
