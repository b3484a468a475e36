import { TriangleAlert } from 'lucide-react'
import { findTab } from '../../browser/tabs/open_tabs.ts'
import { effectiveUrl } from '../../browser/tabs/tab_state.ts'
import { activeTabIdProvider } from '../../browser/workspace/workspace.ts'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { AdaptationRestrictedError, openWorkbench } from './workbench/workbench.ts'

/** For the page in front, or says why it can't be changed. */
export async function adaptPageInFront(): Promise<void> {
  const { actions } = currentTranslations().browser.pageMenu
  const tab = findTab(store.get(activeTabIdProvider) ?? '')
  if (!tab) {
    showBrowserToast(TriangleAlert, actions.adaptWebpageUnavailable)
    return
  }
  try {
    // Private windows leave nothing behind.
    if (tab.isPrivate) throw new AdaptationRestrictedError()
    await openWorkbench(tab.id, effectiveUrl(tab.state))
  } catch (error) {
    if (!(error instanceof AdaptationRestrictedError)) throw error
    showBrowserToast(TriangleAlert, actions.adaptWebpageRestricted, { testId: 'adaptation-restricted-toast' })
  }
}
