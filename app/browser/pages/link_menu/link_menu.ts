import { ClipboardCopy, Copy, CopyPlus } from 'lucide-react'
import type { PointerReport } from '../../../../protocol/page_reports.ts'
import type { MenuEntry } from '../../../design/menus/menu_entry.ts'
import { showGlassContextMenu } from '../../../design/menus/show_glass_context_menu.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { isWebScheme } from '../../../platform/link_checks.ts'
import { showOperationFailedModal } from '../../../shell/action_errors.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { addTabPageService } from '../../tabs/page_services.ts'
import { openTab } from '../../workspace/workspace.ts'

/** A right click or a long press on a link of a page opens our menu in place of the engine's. */
addTabPageService((tab) => {
  let pressedAt = { x: innerWidth / 2, y: innerHeight / 2 }
  return {
    onWebViewCreated: (page) => {
      page.onPageMessage('pointer', (value) => {
        const { phase, screenX, screenY } = value as PointerReport
        if (phase === 'down') pressedAt = { x: screenX - contentOrigin.x, y: screenY - contentOrigin.y }
      })
    },
    onCreateContextMenu: (page, { extra: url }) => {
      if (url === undefined || !page.isShown) return
      const { x, y } = pressedAt
      showGlassContextMenu({ anchor: new DOMRect(x, y), pressX: x, entries: linkMenuEntries(tab, url) })
    },
  }
})

const borderWidth = (outerWidth - innerWidth) / 2
/** Where the window's content begins. Pages and frames know only the screen in common, and it learns as it goes. */
let contentOrigin = { x: screenX + borderWidth, y: screenY + outerHeight - innerHeight - borderWidth }
addEventListener(
  'pointermove',
  ({ screenX, screenY, clientX, clientY }) => {
    contentOrigin = { x: screenX - clientX, y: screenY - clientY }
  },
  { capture: true, passive: true },
)

export function linkMenuEntries(tab: BrowserTabRuntime, url: string): readonly MenuEntry[] {
  const texts = currentTranslations().browser.workspace
  const key = 'browser-link-context'
  const enabled = isWebScheme(URL.parse(url)?.protocol.slice(0, -1) ?? '')
  const open = (focus: boolean) => async () => {
    const opened = await openTab({ windowId: tab.state.windowId, url, focus, openerTabId: tab.id })
    if (opened.outcome !== 'failure') return
    await showOperationFailedModal({ message: texts.createTabFailedMessage, error: opened.error })
  }
  return [
    {
      id: `${key}-copy`,
      title: texts.copyLink,
      icon: ClipboardCopy,
      onSelected: () => navigator.clipboard.writeText(url),
    },
    {
      id: `${key}-open-foreground`,
      title: texts.openInNewTab,
      icon: CopyPlus,
      enabled,
      onSelected: open(true),
    },
    {
      id: `${key}-open-background`,
      title: texts.openInBackgroundTab,
      titleMaxLines: 2,
      icon: Copy,
      enabled,
      onSelected: open(false),
    },
  ]
}
