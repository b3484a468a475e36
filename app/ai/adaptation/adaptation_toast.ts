import { atom } from 'jotai'
import { CircleAlert, WandSparkles } from 'lucide-react'
import { currentUrl } from '../../browser/tabs/navigation_history.ts'
import { findTab } from '../../browser/tabs/open_tabs.ts'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { tabInSightProvider } from '../agent/toasts/presentation_toast.ts'
import { showTab } from '../agent/toasts/show_tab.ts'
import { adaptPageInFront } from './open_adaptation.ts'
import type { WebpageAdaptationEntry } from './workbench/adaptation_entry.ts'
import { adaptationWorkbenchProvider, siteToAdapt } from './workbench/workbench.ts'

const incomingProvider = atom((get) => get(adaptationWorkbenchProvider).incoming)

/** The assistant is done with a page that the person has left meanwhile: leads back there. */
export function followFinishedAdaptations(): void {
  let remove = () => {}
  store.sub(incomingProvider, () => {
    const entry = store.get(incomingProvider)
    if (!entry || isInSight(entry)) return
    remove()
    remove = show(entry)
  })
}

function isInSight({ key }: WebpageAdaptationEntry): boolean {
  return store.get(tabInSightProvider) === key.tabId && showsSite(key)
}

function showsSite({ tabId, siteHost }: WebpageAdaptationEntry['key']): boolean {
  const tab = findTab(tabId)
  return tab !== undefined && siteToAdapt(currentUrl(tab.state.history) ?? '') === siteHost
}

function show(entry: WebpageAdaptationEntry): () => void {
  const { key, error } = entry
  const { adaptationWorkbench, tabOverview } = currentTranslations().browser
  const hasFailed = error !== undefined
  const words = hasFailed ? adaptationWorkbench.failed : adaptationWorkbench.readyForReview
  return showBrowserToast(hasFailed ? CircleAlert : WandSparkles, `${words}\n${key.siteHost}`, {
    iconColour: hasFailed ? 'var(--danger)' : 'var(--action)',
    testId: 'adaptation-background-toast',
    action: {
      label: tabOverview.agentPresentationJump,
      testId: 'adaptation-background-jump',
      onPressed: () => void lead(entry),
    },
  })
}

async function lead({ key, pageUrl }: WebpageAdaptationEntry): Promise<void> {
  await showTab(key.tabId)
  if (store.get(tabInSightProvider) !== key.tabId) return
  // The tab may have gone on to another site since.
  if (!showsSite(key)) findTab(key.tabId)?.navigation.load({ url: pageUrl })
  adaptPageInFront()
}
