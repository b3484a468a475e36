import { ArrowLeft, ArrowRight, CodeXml, Printer, RotateCw } from 'lucide-react'
import type { MenuEntry } from '../../../design/menus/menu_entry.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { presentationProvider } from '../../reader/presentation/presentation.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { pageOf } from '../../tabs/tab_state.ts'
import { canGoBackInTab, goBackInTab } from '../../workspace/workspace.ts'
import { endPageCover, isPageCoveredProvider } from '../fullscreen/system_back.ts'

/** What can be done with what the tab in front shows, for whoever presses no particular part of it. */
export function pageEntries(tab: BrowserTabRuntime): readonly MenuEntry[] {
  const { navigationControls: steps, desktopChrome } = currentTranslations().browser
  const { print } = store.get(presentationProvider)
  const key = 'browser-page-context'
  return [
    {
      id: `${key}-back`,
      title: steps.back,
      icon: ArrowLeft,
      enabled: store.get(isPageCoveredProvider) || canGoBackInTab(tab.id),
      onSelected: () => endPageCover() || goBackInTab(tab.id),
    },
    {
      id: `${key}-forward`,
      title: steps.forward,
      icon: ArrowRight,
      enabled: tab.navigation.canGo(1),
      onSelected: () => tab.navigation.go(1),
    },
    {
      id: `${key}-reload`,
      title: steps.reload,
      icon: RotateCw,
      onSelected: () => tab.navigation.reload(),
    },
    ...(print
      ? [{ id: `${key}-print`, title: desktopChrome.controlCenter.print, icon: Printer, onSelected: print }]
      : []),
    ...(pageOf(tab.state) === 'webView'
      ? [
          {
            id: `${key}-tools`,
            title: desktopChrome.controlCenter.devTools,
            icon: CodeXml,
            onSelected: () => tab.page?.openDeveloperTools(),
          },
        ]
      : []),
  ]
}
