import { type OperationResult, throwFailure } from '../../core_bridge/runtime/repository_support.ts'
import { SerialTaskChain } from '../../core_bridge/runtime/serial_task_chain.ts'
import { onClearLocalData } from '../../platform/local_data.ts'
import { loadPreferenceValue, preferenceStore, resetPreference, savePreference } from './preference_store.ts'
import { blockedInLastDay, type PrivacyReportHistory, recordSample } from './privacy_report_history.ts'

let load: Promise<OperationResult<PrivacyReportHistory>> | undefined
const updates = new SerialTaskChain()

/** Loaded once for all. With every sample recorded before it was asked for; none when it can't be read. */
export async function loadPrivacyReportHistory(): Promise<PrivacyReportHistory | undefined> {
  load ??= loadPreferenceValue('privacyReportHistory')
  const [{ outcome }] = await Promise.all([load, updates.ended])
  return outcome === 'success' ? preferenceStore.read('privacyReportHistory') : undefined
}

/** One source for all pages of all runs: the history keeps every source for good. */
const source = 'pages'

export function recordBlockedTrackers(count: number): Promise<void> {
  return update((history) => {
    const before = history.sources.get(source) ?? 0
    // Each start used to leave a source of its own.
    const sources = new Map([[source, before]])
    return recordSample({ ...history, sources }, { source, total: before + count })
  })
}

/** They tell when somebody was on which kind of sites, so they go with the history of that time. */
export function forgetBlockedTrackers(sinceMs: number): Promise<void> {
  return update((history) => ({
    ...history,
    blocks: new Map([...history.blocks].filter(([timeMs]) => timeMs < sinceMs)),
  }))
}

function update(change: (history: PrivacyReportHistory) => PrivacyReportHistory): Promise<void> {
  load ??= loadPreferenceValue('privacyReportHistory')
  return updates.add(async () => {
    await load
    await savePreference('privacyReportHistory', change(preferenceStore.read('privacyReportHistory')))
  })
}

onClearLocalData(() => updates.add(async () => throwFailure(await resetPreference('privacyReportHistory'))))

/** The start page's card with the number of trackers blocked. */
interface PrivacySummary {
  /** Whether the card is there to be seen. */
  isActive(): boolean
  /** None when it can't be read. */
  show(blockedCount: number | undefined): void
}

const refreshing = new WeakSet<PrivacySummary>()

/** Does nothing while the same summary is being refreshed. */
export async function refreshPrivacyReportOnce(summary: PrivacySummary): Promise<void> {
  if (!summary.isActive() || refreshing.has(summary)) return
  refreshing.add(summary)
  try {
    const history = await loadPrivacyReportHistory()
    if (summary.isActive()) summary.show(history && blockedInLastDay(history))
  } finally {
    refreshing.delete(summary)
  }
}
