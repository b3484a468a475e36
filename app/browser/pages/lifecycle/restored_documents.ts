import type { PageFrame } from '../../../../protocol/page_world.ts'
import type { UserScript } from '../../../../protocol/web_view/web_view.ts'
import { logWarning } from '../../../telemetry/app_logger.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { lostAnswer, unansweredForm } from '../../tabs/navigation_history.ts'
import { addTabPageScript } from '../../tabs/page_services.ts'
import { decodePageState } from './kept_content.ts'
import { hasContent, type KeptDocument, type LeftPage } from './left_pages.ts'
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

/** Of the first documents of every page: what is kept of them may be read only after they are there. */
export function greetNewPages(): void {
  addTabPageScript(sayHello)
}

export interface RestoredDocuments {
  /** Whose documents they are, in the tab's history. */
  readonly place: number
  /** Resolves when the page has what was kept of it, or when there is nothing to give. Until then it may seem empty. */
  readonly given: Promise<void>
  /** Frames that have not come yet. What is kept of them must not be lost meanwhile. */
  missing(): readonly KeptDocument[]
  /** All that is kept of the tab, by its place there. */
  readonly left: Promise<readonly LeftPage[]>
}

/** Brings a woken tab's new page to where the last one stood. */
export function restoreDocuments(tab: BrowserTabRuntime, view: VexlanWebViewController): RestoredDocuments {
  const given = Promise.withResolvers<void>()
  const { entries, currentIndex } = tab.state.history
  const { comingPlace: place = currentIndex ?? 0 } = tab.navigation
  const url = entries[place]?.url ?? ''
  const left = readKeptPages(tab, place)
  const reading = left.then((pages) => {
    const documents = pages.findLast((page) => page.place === place && page.url === url)?.documents
    return documents?.some(hasContent)
      ? documents.filter((kept) => kept.isMainFrame || hasContent(kept))
      : undefined
  })
  let isMainOpen = false
  let missing: readonly KeptDocument[] = []
  const end = () => {
    missing = []
    stopListening()
    given.resolve()
    void view.removeUserScriptsByGroupName(groupName)
  }
  const restore = ({ scrollPlaces, fields }: KeptDocument, frameId: string) =>
    // The document may have gone again.
    view.askPage('restoreDocumentState', { scrollPlaces, fields }, frameId).catch(() => {})

  const onOpened = async ({ isMainFrame, url: openedUrl, frameId }: PageFrame) => {
    const kept = await reading
    // Any site can have an empty frame, and all have the same address. After an error the page may still come.
    if (!kept || openedUrl === 'about:blank' || openedUrl.startsWith('chrome-error:')) return
    if (!isMainFrame) {
      const index = kept.findIndex((each) => !each.isMainFrame && each.url === openedUrl)
      const [found] = index < 0 ? [] : kept.splice(index, 1)
      if (found) void restore(found, frameId)
    } else if (isMainOpen || openedUrl !== url) {
      if (!isMainOpen) void pageStateClient.clear(tab.id)
      return end()
    } else {
      isMainOpen = true
      const [main] = kept.splice(
        kept.findIndex((each) => each.isMainFrame),
        1,
      )
      missing = kept
      if (main) await restore(main, frameId)
      given.resolve()
    }
    if (kept.length === 0) end()
  }
  const stopListening = view.onPageMessage('documentOpened', (_, frame) => void onOpened(frame))
  void reading.then((kept) => kept ?? end())
  return { place, given: given.promise, missing: () => missing, left }
}

async function readKeptPages(tab: BrowserTabRuntime, comingPlace: number): Promise<readonly LeftPage[]> {
  const { entries, currentIndex = 0 } = tab.state.history
  try {
    const result = await pageStateClient.get(tab.id)
    const stored = result.outcome === 'success' ? result.value : undefined
    if (!stored) return []
    const { documents, frames, isAnswer, left = [] } = decodePageState(stored)
    const { sourceUrl = '', stateKind } = stored
    // There was no page.
    if (stateKind === unansweredForm || stateKind === lostAnswer) return left
    // One of our own pages may have covered it, or an error, which takes no document's place.
    const known = entries.findLastIndex(({ url }) => url === sourceUrl)
    // It may have changed its address since; another document of the site would have taken its place.
    const isThere = URL.parse(sourceUrl)?.origin === URL.parse(entries[currentIndex]?.url ?? '')?.origin
    const place =
      entries[comingPlace]?.url === sourceUrl ? comingPlace : known < 0 && isThere ? currentIndex : known
    const url = entries[place]?.url
    return url === undefined ? left : [...left, { place, url, documents, frames, isAnswer }]
  } catch (error) {
    const scope = 'TabSessionPersistence'
    if (!tab.isPrivate) logWarning(`tab_webview_state_restore_failed tabId=${tab.id}`, { scope, error })
    return []
  }
}
