import { presentationProvider } from '../app/browser/reader/presentation/presentation.ts'
import { allOpenTabs, findTab } from '../app/browser/tabs/open_tabs.ts'
import { addressText, displayText, effectiveUrl } from '../app/browser/tabs/tab_state.ts'
import { startWorkspace } from '../app/browser/workspace/start_workspace.ts'
import * as workspace from '../app/browser/workspace/workspace.ts'
import { nativeCoreService } from '../app/core_bridge/runtime/native_core_service.ts'
import { tabServiceClient } from '../app/core_bridge/workspace/tab_service_client.ts'
import { store } from '../app/platform/store.ts'
import { incomingUrls } from '../app/start/incoming_urls.ts'
import { typeAhead } from '../app/webview/typed_ahead.ts'

/** The program of a window that has the workspace and no screens: the tab in front fills it. */
function placeActiveTab(): void {
  const wholeWindow = { left: 0, top: 0, width: innerWidth, height: innerHeight }
  const front = store.get(workspace.activeTabIdProvider)
  for (const tab of allOpenTabs()) tab.place(tab.id === front ? wholeWindow : undefined)
}

function tabInFront() {
  const tab = findTab(store.get(workspace.activeTabIdProvider) ?? '')
  if (!tab) throw new Error('no tab is in front')
  return tab
}

const testTabs = {
  ...workspace,
  typeAhead,
  store,
  findTab,
  tabInFront,
  tabServiceClient,
  displayText,
  addressText,
  effectiveUrl,
  async until(isThere: () => unknown, details = () => this.summary().join()): Promise<void> {
    const givesUpAt = performance.now() + 60_000
    while (!(await isThere())) {
      if (performance.now() > givesUpAt) throw new Error(`it never came: ${isThere} ${details()}`)
      await new Promise((resolve) => setTimeout(resolve, 5))
    }
  },
  /** The tab in front has the address, and its page is there. */
  untilShown(url: string): Promise<void> {
    const isShown = () => {
      const { state, page } = tabInFront()
      return !state.isLoading && page?.getUrl() === url && effectiveUrl(state) === url
    }
    return this.until(isShown, () => {
      const { state, page } = tabInFront()
      return `${url} ${page?.getUrl()} ${JSON.stringify([state, page?.lastHistoryUpdate])}`
    })
  },
  /** The windows with their tabs' addresses; the tab in front of each in brackets. */
  summary(): string[] {
    return store.get(workspace.workspaceGraphProvider).windows.map(({ type, tabIds, activeTabId }) => {
      const addresses = tabIds.map((id) => {
        const tab = findTab(id)
        const url = tab ? effectiveUrl(tab.state) : 'missing'
        return id === activeTabId ? `[${url}]` : url
      })
      return [type, ...addresses].join(' ')
    })
  },
}
export type TestTabs = typeof testTabs
Object.assign(globalThis, { testTabs })

incomingUrls.listen()
await nativeCoreService.ensureInitialized()
await startWorkspace(Promise.resolve())
store.sub(workspace.workspaceGraphProvider, placeActiveTab)
// As the bars of the real window do. Else what was read of it once stays, and keeps its page.
store.sub(presentationProvider, () => {})
// It gets its size only after its start.
addEventListener('resize', placeActiveTab)
placeActiveTab()
document.body.dataset.startup = 'ready'
