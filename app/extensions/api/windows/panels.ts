import { findTab } from '../../../browser/tabs/open_tabs.ts'
import {
  closeWindow,
  type WorkspaceWindow,
  windowById,
  workspaceGraphProvider,
} from '../../../browser/workspace/workspace.ts'
import { store } from '../../../platform/store.ts'

/** Small windows of extensions, for one thing only. */
const panels = new Set<string>()

/** As extensions call it. */
export function windowTypeOf(windowId: string): 'normal' | 'popup' {
  return panels.has(windowId) ? 'popup' : 'normal'
}

/** Whoever closes it, or goes back in it, is with the tab from which it took them away. */
export function addPanel(windowId: string, tabIdBefore: string | undefined): void {
  panels.add(windowId)
  const window = windowById(store.get(workspaceGraphProvider), windowId)
  if (!window || isShared(window)) return
  for (const id of window.tabIds) if (id !== tabIdBefore) findTab(id)?.update({ openerTabId: tabIdBefore })
}

/** There is one private window for all. */
const isShared = ({ type }: WorkspaceWindow) => type === 'private'

// Nobody looks for them among their windows, so an empty one would stay for ever.
store.sub(workspaceGraphProvider, () => {
  const { windows } = store.get(workspaceGraphProvider)
  for (const id of panels) {
    const window = windows.find((each) => each.id === id)
    if (window && (window.tabIds.length > 0 || isShared(window))) continue
    panels.delete(id)
    if (window) void closeWindow(id)
  }
})
