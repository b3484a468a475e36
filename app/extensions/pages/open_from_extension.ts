import { activeWindowProvider, openTab } from '../../browser/workspace/workspace.ts'
import { isWebScheme } from '../../platform/link_checks.ts'
import { store } from '../../platform/store.ts'

/** A page of an extension leads somewhere: to the web, or to another page of the same extension. */
export async function openFromExtension(
  extensionId: string,
  address: string,
  isInBackground = false,
): Promise<void> {
  const url = URL.parse(address)
  const window = store.get(activeWindowProvider)
  if (!url || !window) return
  const isOwn = url.protocol === 'chrome-extension:' && url.host === extensionId
  if (!isOwn && !isWebScheme(url.protocol.slice(0, -1))) return
  await openTab({ windowId: window.id, url: url.href, focus: !isInBackground })
}
