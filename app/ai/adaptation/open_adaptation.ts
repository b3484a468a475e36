import { atom } from 'jotai'
import { TriangleAlert } from 'lucide-react'
import { findTab } from '../../browser/tabs/open_tabs.ts'
import { effectiveUrl, pageOf } from '../../browser/tabs/tab_state.ts'
import { activeTabIdProvider } from '../../browser/workspace/workspace.ts'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { AdaptationRestrictedError, openWorkbench, siteToAdapt } from './workbench/workbench.ts'

/** Without any page there is nothing that speaks against it. */
export const canAdaptPageInFrontProvider = atom((get) => {
  const tab = findTab(get(activeTabIdProvider) ?? '')
  if (!tab) return true
  const state = get(tab.stateProvider)
  return !tab.isPrivate && pageOf(state) === 'webView' && siteToAdapt(effectiveUrl(state)) !== undefined
})

/** Opens the workbench for the page in front, or says why that can't be changed. Answers whether it is open. */
export function adaptPageInFront(): boolean {
  const { actions } = currentTranslations().browser.pageMenu
  const tab = findTab(store.get(activeTabIdProvider) ?? '')
  if (!tab) {
    showBrowserToast(TriangleAlert, actions.adaptWebpageUnavailable)
    return false
  }
  try {
    // Private windows leave nothing behind, and a document has no styles.
    if (tab.isPrivate || pageOf(tab.state) !== 'webView') throw new AdaptationRestrictedError()
    openWorkbench(tab.id, effectiveUrl(tab.state))
    return true
  } catch (error) {
    if (!(error instanceof AdaptationRestrictedError)) throw error
    showBrowserToast(TriangleAlert, actions.adaptWebpageRestricted, { testId: 'adaptation-restricted-toast' })
    return false
  }
}
