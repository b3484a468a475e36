import { newTabFailureText } from '../browser/workspace/new_tab_failure.ts'
import { activeWindowProvider, openTab, sayFailure } from '../browser/workspace/workspace.ts'
import { glassModalStack } from '../design/overlays/overlay_stack.ts'
import { store } from '../platform/store.ts'
import { leaveSettings } from '../settings/leave_settings.ts'

/** In a new tab, which is seen at once: pages and panels that lie over the workspace are left. False when it failed. */
export async function openLinkAndReturnToWorkspace(url: string): Promise<boolean> {
  const window = store.get(activeWindowProvider)
  const isOpened =
    window && (await sayFailure(openTab({ windowId: window.id, url, focus: true }), newTabFailureText()))
  if (!isOpened) return false
  await leaveSettings(() => glassModalStack.closeAll())
  return true
}
