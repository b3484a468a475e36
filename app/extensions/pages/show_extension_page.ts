import { allOpenTabs } from '../../browser/tabs/open_tabs.ts'
import { shownUrl } from '../../browser/tabs/tab_state.ts'
import { leadToTab } from '../../browser/workspace/workspace.ts'
import { openFromExtension } from './open_from_extension.ts'

/** A page of the extension in a tab: in the one that shows it already, if there is one. */
export async function showExtensionPage(extensionId: string, file: string): Promise<void> {
  const { href } = new URL(file, `chrome-extension://${extensionId}/`)
  const open = allOpenTabs().find(({ state }) => withoutPlace(shownUrl(state)) === withoutPlace(href))
  await (open ? leadToTab(open.id) : openFromExtension(extensionId, href))
}

/** Pages often remember in their address which of their sections is open. */
function withoutPlace(url: string): string {
  return url.replace(/[?#].*/, '')
}
