import { openTab } from '../../../browser/scene/scene.ts'
import { leadToTab } from '../../../browser/workspace/workspace.ts'
import { dismissGlassModal, glassModalStack } from '../../../design/overlays/overlay_stack.ts'

/** For whoever has asked to see a tab: what lies over the workspace gives way. */
export async function showTab(tabId: string): Promise<void> {
  for (const { id, dismissible } of glassModalStack.entries.toReversed()) {
    if (!dismissible) break
    dismissGlassModal(id)
  }
  await leadToTab(tabId, openTab)
}
