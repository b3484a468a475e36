import type { UserScript } from '../../../../protocol/web_view/web_view.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { currentEntry } from '../../tabs/navigation_history.ts'
import { decodePageState, type KeptDocument } from './kept_page_state.ts'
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

/** Brings a woken tab's new page to where the last one stood. Resolves when its first document may come. */
export async function restoreDocuments(tab: BrowserTabRuntime, view: VexlanWebViewController): Promise<void> {
  const result = await pageStateClient.get(tab.id)
  const stored = result.outcome === 'success' ? result.value : undefined
  if (!stored || stored.sourceUrl !== currentEntry(tab.state.history)?.url) return
  const documents = decodePageState(stored)
  if (!documents.some(hasContent)) return
  const main = documents.find(({ isMainFrame }) => isMainFrame)
  let inner = documents.filter((kept) => kept !== main && hasContent(kept))
  let isMainOpen = false

  const end = () => {
    forgetHandler()
    void view.removeUserScriptsByGroupName(groupName)
  }
  const restore = ({ scrollPlaces, fields }: KeptDocument, frameId: string) => {
    // The document may have gone again.
    view.askPage('restoreDocumentState', { scrollPlaces, fields }, frameId).catch(() => {})
  }
  const forgetHandler = view.onPageMessage('documentOpened', (_, { isMainFrame, url, frameId }) => {
    // Any site can have an empty frame, and all have the same address.
    if (url === 'about:blank') return
    if (isMainFrame) {
      if (isMainOpen || url !== main?.url) return end()
      isMainOpen = true
      restore(main, frameId)
    } else {
      const found = inner.find((kept) => kept.url === url)
      if (found) restore(found, frameId)
      inner = inner.filter((kept) => kept !== found)
    }
    if (inner.length === 0) end()
  })
  await view.addUserScript(sayHello)
}

function hasContent({ scrollPlaces, fields }: KeptDocument): boolean {
  return scrollPlaces.length > 0 || fields.length > 0
}
