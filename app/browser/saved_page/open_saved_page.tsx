import { type GlassModalContent, glassModalStack } from '../../design/overlays/overlay_stack.ts'
import { pushPage } from '../../design/routes/pages.ts'
import { store } from '../../platform/store.ts'
import { desktopLayoutProvider } from '../../webview/user_agent/user_agent.ts'
import { normalizeFolderId } from '../bookmarks/bookmarks.ts'
import { bottomBar } from '../chrome/bottom_bar_controller.ts'
import { addressEditor, submitInFront } from '../omnibox/omnibox.ts'
import { openTab as bringToFront } from '../scene/scene.ts'
import { findTab } from '../tabs/open_tabs.ts'
import { shownUrl } from '../tabs/tab_state.ts'
import { activeTabIdProvider, activeWindowProvider, openNewTabInWindow } from '../workspace/workspace.ts'
import { SavedPage } from './SavedPage.tsx'
import { prepareSavedPage, SavedPageState, type SavedSegment, savedPageOfTab } from './saved_page_state.ts'

/** A tab of its own where there is room for many, and a page over the workspace on a phone. */
export function openBookmarksPage(folderId?: string): Promise<void> {
  return open('bookmark', normalizeFolderId(folderId))
}

export function openHistoryPage(): Promise<void> {
  return open('history')
}

async function open(segment: SavedSegment, folderId?: string): Promise<void> {
  if (!store.get(desktopLayoutProvider)) return showSavedPage(segment, folderId)
  const window = store.get(activeWindowProvider)
  if (!window || !glassModalStack.makeWay()) return
  const host = segment === 'bookmark' ? 'bookmarks' : 'history'
  const known = window.tabIds.map(findTab).find((tab) => {
    const url = tab && URL.parse(shownUrl(tab.state))
    const folder = url?.searchParams.get('folder') ?? undefined
    return url?.protocol === 'vexlan:' && url.host === host && normalizeFolderId(folder) === folderId
  })
  if (known) {
    // Somebody may have gone on to the other list there.
    savedPageOfTab(known, shownUrl(known.state), segment).show(segment, folderId)
    await bringToFront(known.id)
    return
  }
  const query = folderId === undefined ? '' : `?folder=${encodeURIComponent(folderId)}`
  const url = `vexlan://${host}${query}`
  prepareSavedPage(url, segment, folderId)
  await openNewTabInWindow(window.id, url)
}

interface PushedPage {
  readonly state: SavedPageState
  readonly modal: GlassModalContent<never> | undefined
}
let pushed: PushedPage | undefined

/** There is one: it shows what is asked for, and comes to the front. */
async function showSavedPage(segment: SavedSegment, folderId?: string): Promise<void> {
  const state = pushed?.state ?? new SavedPageState(segment, folderId)
  state.show(segment, folderId)
  if (pushed && glassModalStack.top?.id === pushed.modal?.id) return
  pushed?.modal?.close()
  const left = pushSavedPage(state)
  const page = { state, modal: glassModalStack.top?.content }
  pushed = page
  await left
  if (pushed === page) pushed = undefined
}

function pushSavedPage(state: SavedPageState): Promise<void> {
  // The field would have the keyboard again afterwards, and its suggestions lie over the page that was chosen.
  addressEditor.endEditing()
  return pushPage(
    ({ close }) => (
      <SavedPage
        state={state}
        onClose={() => close()}
        onOpenUrl={(url) => {
          close()
          bottomBar.settle('expanded')
          void submitInFront(url, 'address').then(showPageInFront)
        }}
      />
    ),
    { isDialog: true },
  )
}

/** The overview may have been below the list. */
function showPageInFront(): void {
  const tabId = store.get(activeTabIdProvider)
  if (tabId !== undefined) void bringToFront(tabId)
}
