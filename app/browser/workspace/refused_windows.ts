import { CircleSlash } from 'lucide-react'
import { browserToastProvider, showBrowserToast } from '../../design/overlays/toasts.ts'
import { currentTranslations, pair } from '../../l10n/l10n.ts'
import { isWebAddress } from '../../platform/link_checks.ts'
import { store } from '../../platform/store.ts'
import type { BrowserTabRuntime } from '../tabs/browser_tab.ts'
import { openTab } from './tab_commands.ts'
import { activeTabIdProvider } from './workspace_state.ts'

const key = 'browser-window-refused'
/** What a page wanted to open last. */
let wanted = { windowId: '', url: '' }

/**
 * A page wanted to open a window that nobody had clicked for. There is one notice for however many it tries, since some
 * pages take too long to open what the person does want.
 */
export function sayWindowRefused({ isPageShown, state }: BrowserTabRuntime, url: string): void {
  if (!isPageShown) return
  wanted = { windowId: state.windowId, url }
  if (store.get(browserToastProvider).some(({ testId }) => testId === key)) return
  const open = {
    label: currentTranslations().browser.workspace.openExternalAppAction,
    testId: `${key}-open`,
    onPressed: () => void openTab({ ...wanted, focus: true }),
  }
  const isWebPage = isWebAddress(url)
  const takeAway = showBrowserToast(
    CircleSlash,
    pair('已阻止此页面打开新标签页', 'This page was blocked from opening a new tab'),
    { testId: key, ...(isWebPage && { action: open }) },
  )
  // Over another page it would speak of that one.
  const end = store.sub(activeTabIdProvider, () => {
    end()
    takeAway()
  })
}
