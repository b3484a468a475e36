import { allOpenTabs } from '../../browser/tabs/open_tabs.ts'
import { shownUrl } from '../../browser/tabs/tab_state.ts'
import { leadToTab } from '../../browser/workspace/workspace.ts'
import { openFromExtension } from './open_from_extension.ts'

const opening = new Map<string, Promise<void>>()

/** A page of the extension in a tab: in the one that shows it already, if there is one. */
export async function showExtensionPage(extensionId: string, file: string): Promise<void> {
  const { href } = new URL(file, `chrome-extension://${extensionId}/`)
  // Whoever asks twice at once means one tab.
  const shown = opening.getOrInsertComputed(withoutPlace(href), () => show(extensionId, href))
  await shown.finally(() => opening.delete(withoutPlace(href)))
}

async function show(extensionId: string, href: string): Promise<void> {
  const open = allOpenTabs().find(({ state }) => withoutPlace(shownUrl(state)) === withoutPlace(href))
  await (open ? leadToTab(open.id) : openFromExtension(extensionId, href))
}

/** Pages often remember in their address which of their sections is open. */
function withoutPlace(url: string): string {
  return url.replace(/[?#].*/, '')
}
