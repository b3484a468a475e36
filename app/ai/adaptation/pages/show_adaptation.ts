import { reloadInPlace } from '../../../browser/pages/lifecycle/page_lifecycle.ts'
import type { BrowserTabRuntime } from '../../../browser/tabs/browser_tab.ts'
import { findTab } from '../../../browser/tabs/open_tabs.ts'
import { showGlassConfirmDialog } from '../../../design/overlays/glass_alert.tsx'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'

/**
 * Brings the page of a tab to what the core says of its adaptation. Styles change in the open page, code needs a new one.
 * Answers false when the person doesn't want that now.
 */
export async function showAdaptation(tabId: string): Promise<boolean> {
  const tab = findTab(tabId)
  if (!tab?.page || (await tab.page.renewInstalledScripts())) return true
  if (!(await reloadInPlace(tab, askToReload))) return false
  await whenLoaded(tab)
  return true
}

async function askToReload(): Promise<boolean> {
  return showGlassConfirmDialog(() => {
    const { conversation, browser } = currentTranslations()
    return {
      title: conversation.adaptationReloadTitle,
      message: conversation.adaptationReloadWarning,
      cancel: { label: browser.userScripts.cancel },
      confirm: { label: conversation.adaptationReload, testId: 'adaptation-reload-confirm' },
    }
  })
}

const patienceMs = 15_000

/** Whoever looks at it next wants to see how it has become. */
async function whenLoaded(tab: BrowserTabRuntime): Promise<void> {
  const { promise, resolve } = Promise.withResolvers<void>()
  const stop = store.sub(tab.stateProvider, () => tab.state.isLoading || resolve())
  const limit = setTimeout(resolve, patienceMs)
  tab.lifetime.addEventListener('abort', () => resolve())
  if (tab.state.isLoading) await promise
  clearTimeout(limit)
  stop()
}
