import type { InstalledWebExtension } from '../../../protocol/extensions.ts'
import { allOpenTabs } from '../../browser/tabs/open_tabs.ts'
import { shownUrl } from '../../browser/tabs/tab_state.ts'
import { leadToTab } from '../../browser/workspace/workspace.ts'
import { openFromExtension } from './open_from_extension.ts'

/** In a tab, wherever its maker wants it: in the one that shows it already, if there is one. */
export async function openOptionsPage({ id, surface }: InstalledWebExtension): Promise<void> {
  if (surface.optionsPage === undefined) throw new Error('Could not create an options page.')
  const { href } = new URL(surface.optionsPage, `chrome-extension://${id}/`)
  const open = allOpenTabs().find(({ state }) => withoutPlace(shownUrl(state)) === withoutPlace(href))
  await (open ? leadToTab(open.id) : openFromExtension(id, href))
}

/** Settings often remember in their address which of their sections is open. */
function withoutPlace(url: string): string {
  return url.replace(/[?#].*/, '')
}
