import { activeTabIdProvider } from '../../browser/workspace/workspace.ts'
import { showGlassContextMenu } from '../../design/menus/show_glass_context_menu.ts'
import { store } from '../../platform/store.ts'
import type { ExtensionAction } from '../api/action/action_state.ts'
import { entriesForAction } from '../menus/extension_menus.tsx'

/** At whatever stands for the extension: its button, or its entry in a menu. */
export function showActionMenu({ extension }: ExtensionAction, testId: string): void {
  const tabId = store.get(activeTabIdProvider)
  const anchor = document.querySelector(`[data-testid="${testId}"]`)?.getBoundingClientRect()
  if (tabId === undefined || !anchor) return
  showGlassContextMenu({ anchor, pressX: anchor.right, entries: entriesForAction(extension, tabId) })
}
