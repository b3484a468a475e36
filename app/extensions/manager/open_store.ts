import { openNewTab } from '../../browser/scene/scene.ts'
import { activeWindowProvider } from '../../browser/workspace/workspace.ts'
import { glassModalStack } from '../../design/overlays/overlay_stack.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { showExtensionError } from '../extension_errors.ts'

/** For whoever has opened a tab from the manager, which would hide it. */
export function uncoverWorkspace(): void {
  for (const { content } of [...glassModalStack.entries].reverse()) content.close()
}

/** In a new tab in front. What lies over the workspace makes way. */
export async function openStoreAddress(address: string): Promise<void> {
  try {
    const window = store.get(activeWindowProvider)
    if (!window) throw new Error(currentTranslations().browser.extensions.unavailable)
    await openNewTab(window.id, address)
    uncoverWorkspace()
  } catch (error) {
    await showExtensionError(error)
  }
}
