import { extensionRuntime } from '../../../protocol/extension_runtime.ts'
import { findTab } from '../../browser/tabs/open_tabs.ts'
import { activeTabIdProvider } from '../../browser/workspace/workspace.ts'
import { callHost } from '../../platform/host_channels.ts'
import { store } from '../../platform/store.ts'
import type { ExtensionAction } from '../api/action/action_state.ts'
import { tabFor } from '../api/tabs/tab_record.ts'
import { tellExtensions } from '../api/tell_extensions.ts'
import { showExtensionError } from '../extension_errors.ts'
import { openExtensionPopup } from '../popup/popup.tsx'

/** The person has used the extension in that tab: from now on it may do there what `activeTab` lets it. */
export async function letIntoTab(extensionId: string, tabId: string): Promise<void> {
  const viewId = findTab(tabId)?.page?.id
  if (viewId !== undefined) await callHost(extensionRuntime.usedIn, { id: extensionId, viewId })
}

/** The person presses the extension's button. `button` is where that is, for a popup beside it. */
export async function runAction(
  { extension, popup, isEnabled }: ExtensionAction,
  button?: Element,
): Promise<void> {
  const tabId = store.get(activeTabIdProvider)
  if (!isEnabled || tabId === undefined) return
  try {
    const entered = letIntoTab(extension.id, tabId)
    if (popup !== '') return await openExtensionPopup({ extension, file: popup, tabId, button })
    await entered
    tellExtensions('action.onClicked', (listener) => {
      const tab = listener.id === extension.id ? tabFor(listener, tabId) : undefined
      return tab && [tab]
    })
  } catch (error) {
    await showExtensionError(error)
  }
}
