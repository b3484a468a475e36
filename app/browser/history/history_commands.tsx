import { Check, CircleAlert } from 'lucide-react'
import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { currentTranslations } from '../../l10n/l10n.ts'
import { store } from '../../platform/store.ts'
import { activeWindowProvider, closeAllTabs } from '../workspace/workspace.ts'
import { HistoryClearDialog, type HistoryClearRequest } from './HistoryClearDialog.tsx'
import type { HistoryVisitGroup } from './history_days.ts'
import { clearHistory, deleteVisits } from './history_list.ts'

const texts = () => currentTranslations().settings.browserData

/** Asks how much, and clears it. `onBegin` hears when that has been decided. */
export async function clearHistoryFromScreen(onBegin: () => void = () => {}): Promise<void> {
  const request = await showGlassSheet<HistoryClearRequest>(() => ({
    title: texts().clearHistoryTitle,
    children: <HistoryClearDialog />,
  }))
  if (!request) return
  onBegin()
  const window = store.get(activeWindowProvider)
  const cleared = await clearHistory(request.range, { withSites: request.clearSites })
  const closed =
    cleared.outcome === 'success' && request.closeAllTabs && window ? await closeAllTabs(window.id) : cleared
  if (closed.outcome === 'failure') showBrowserToast(CircleAlert, texts().clearFailed)
  else showBrowserToast(Check, texts().cleared)
}

export async function deleteVisitsFromScreen(group: HistoryVisitGroup): Promise<void> {
  const { outcome } = await deleteVisits(group)
  if (outcome === 'failure') showBrowserToast(CircleAlert, texts().clearFailed)
}
