import { reloadInPlace } from '../../../browser/pages/lifecycle/page_lifecycle.ts'
import type { BrowserTabRuntime } from '../../../browser/tabs/browser_tab.ts'
import { findTab } from '../../../browser/tabs/open_tabs.ts'
import { showGlassConfirmDialog } from '../../../design/overlays/glass_alert.tsx'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { store } from '../../../platform/store.ts'
import { within } from '../../../platform/time_limit.ts'

const patienceMs = 15_000

/**
 * Brings the page of a tab to what the core says of its adaptation. Styles change in the open page, code needs a new one.
 * Answers false when the person doesn't want that now.
 */
export async function showAdaptation(tabId: string): Promise<boolean> {
  const shown = await bringToPage(tabId)
  return shown === 'stuck' ? openAnew(tabId) : shown
}

/** Code that never ends holds its page. */
export async function bringToPage(tabId: string): Promise<boolean | 'stuck'> {
  const tab = findTab(tabId)
  if (!tab?.page) return true
  const late = Promise.withResolvers<'stuck'>()
  const limit = setTimeout(() => late.resolve('stuck'), patienceMs)
  const renewed = await Promise.race([tab.page.renewInstalledScripts(), late.promise])
  clearTimeout(limit)
  if (renewed) return renewed
  if (!(await reloadInPlace(tab, askToReload))) return false
  await whenLoaded(tab)
  return true
}

/** What the page held is lost with it. */
export async function openAnew(tabId: string): Promise<true> {
  const tab = findTab(tabId)
  if (!tab?.page) return true
  tab.putToSleep()
  tab.openPage()
  await whenLoaded(tab)
  return true
}

/** Whether scripts still run in the page. */
export async function isAnswering(tabId: string): Promise<boolean> {
  const page = findTab(tabId)?.page
  if (!page) return true
  const answer = page.evaluateJavascript('1').then(
    () => true,
    () => true,
  )
  return within(patienceMs, answer).catch(() => false)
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
