import { allOpenTabs, findTab } from '../../browser/tabs/open_tabs.ts'
import { store } from '../../platform/store.ts'
import { refreshPageRules } from '../../webview/protection/filter_rules/page_rules.ts'
import { installedExtensionsProvider, noteReloaded } from '../installed/installed_extensions.ts'
import type { WindowFamily } from './family.ts'
import { dropAccess, grantAccess } from './grant_access.ts'
import { openPageForCookies } from './page_for_cookies.ts'
import { tabNumbers } from './tabs/numbers.ts'
import { mayKnow, tabFor } from './tabs/tab_record.ts'

/** What the host itself wants to know for an extension. No extension can ask it. */
export const hostQuestions: WindowFamily = {
  /** The tab that shows the view. */
  tabOfView: (caller, viewId: number) => {
    const tab = allOpenTabs().find(({ page }) => page?.id === viewId)
    return tab && tabFor(caller, tab.id)
  },
  viewOfTab: (caller, number: number) => {
    const tab = findTab(tabNumbers.idOf(number) ?? '')
    return tab && mayKnow(caller, tab) ? tab.page?.id : undefined
  },
  /** The view has been led to a page of the extension: the tab shows it, in the view's place. */
  showPage({ id, url }, viewId: number) {
    const navigation = allOpenTabs().find(({ page }) => page?.id === viewId)?.navigation
    const extension = store.get(installedExtensionsProvider)?.find((each) => each.id === id)
    navigation?.showArrived({ url, title: extension?.name ?? url }, navigation.comingPlace)
  },
  reloaded: ({ id }) => noteReloaded(id),
  openPageForCookies,
  grantAccess,
  dropAccess,
  /** An extension has changed its rules, and waits until they hold. */
  readRules: refreshPageRules,
}
