import { store } from '../../platform/store.ts'
import { createdTabs } from '../scene/created_tabs.ts'
import { focusWindow, workspaceGraphProvider } from '../workspace/workspace.ts'
import { settledWindowId, WindowPager } from './window_pager/window_pager.ts'

/** For a window whose cards are in view: none of them is opened for it, however new it is. */
export function bringToFront(windowId: string): void {
  createdTabs.forget()
  void focusWindow(windowId)
}

/** Where the overview is among the windows. The one it rests on comes to the front. */
export const windowPager = new WindowPager(bringToFront)

let lastInFront: string | undefined

function follow(): void {
  const { windows, currentWindowId } = store.get(workspaceGraphProvider)
  windowPager.takeWindows(
    windows.map(({ id }) => id),
    currentWindowId,
  )
  if (currentWindowId === lastInFront) return
  lastInFront = currentWindowId
  const { state } = windowPager
  // Something else has brought another window to the front, such as a link from outside.
  if (state.phase === 'idle' && settledWindowId(state) !== currentWindowId)
    windowPager.showWindow(currentWindowId)
}
store.sub(workspaceGraphProvider, follow)
follow()
