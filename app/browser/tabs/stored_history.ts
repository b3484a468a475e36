import { atom } from 'jotai'
import { CircleAlert } from 'lucide-react'
import { BrowserError } from '../../../protocol/errors.ts'
import type { BrowserTab, TabHistoryPlace } from '../../../protocol/workspace/tabs.ts'
import { declaredErrorOf } from '../../core_bridge/runtime/core_errors.ts'
import { CoreEndedError } from '../../core_bridge/runtime/core_link.ts'
import type { OperationResult } from '../../core_bridge/runtime/repository_support.ts'
import { tabServiceClient } from '../../core_bridge/workspace/tab_service_client.ts'
import { showBrowserToast } from '../../design/overlays/toasts.ts'
import { describeErrorForUser } from '../../l10n/error_messages.ts'
import { store } from '../../platform/store.ts'
import type { BrowserTabRuntime } from './browser_tab.ts'
import type { HistoryChange } from './engine_history.ts'
import { currentUrl, historyOf, type TabNavigationHistory } from './navigation_history.ts'
import { logTabWarning } from './tab_log.ts'

/** Raised whenever the core has stored a step of a tab, and with it perhaps a visit. */
export const storedNavigationsProvider = atom(0)

/** Keeps what the core stores of a tab's history equal to what the window shows of it. */
export class StoredHistory {
  readonly #tab: BrowserTabRuntime
  #waiting = 0
  /** Said once, not for every step. */
  #isFailureSaid = false
  /** The core may have the changes in another state than the window: they follow each other one by one. */
  #lastWrite: Promise<void> = Promise.resolve()

  constructor(tab: BrowserTabRuntime) {
    this.#tab = tab
  }

  get hasPendingWrites(): boolean {
    return this.#waiting > 0
  }

  /** Resolves when everything written so far is stored, or is known not to be. */
  written(): Promise<void> {
    return this.#lastWrite
  }

  write(changes: readonly HistoryChange[]): void {
    for (const change of changes) {
      this.#waiting++
      this.#lastWrite = this.#lastWrite.then(() => this.#write(change))
    }
  }

  async #write(change: HistoryChange): Promise<void> {
    const { id } = this.#tab
    let result = await storeChange(id, change)
    if (result.outcome === 'failure' && result.error instanceof CoreEndedError) {
      result = await storeInterrupted(id, change)
    }
    if (result.outcome === 'failure' && !hasGone(result.error)) this.#sayFailure(change, result.error)
    this.#waiting--
    store.set(storedNavigationsProvider, (count) => count + 1)
    // Only with all changes written can the two be compared.
    if (result.outcome === 'success' && this.#waiting === 0) await this.#compare(result.value)
  }

  /** The page itself is well, so it stays to be seen. */
  #sayFailure({ kind }: HistoryChange, error: unknown): void {
    logTabWarning(this.#tab, `navigation_persistence_failed tabId=${this.#tab.id} operation=${kind}`, error)
    if (!this.#isFailureSaid) showBrowserToast(CircleAlert, describeErrorForUser(error))
    this.#isFailureSaid = true
  }

  async #compare({ entryCount, currentIndex }: TabHistoryPlace): Promise<void> {
    const shown = this.#tab.state.history
    if (entryCount === shown.entries.length && currentIndex === shown.currentIndex) return
    const known = await tabServiceClient.getTab(this.#tab.id)
    if (known.outcome !== 'success' || this.#waiting > 0) return
    const { history } = this.#tab.state
    const stored = historyOf(known.value)
    // After a change that could not be stored, the core may name another page than the one that is seen.
    if (isSameHistory(history, stored) || currentUrl(history) !== currentUrl(stored)) return
    logTabWarning(this.#tab, `navigation_history_taken_over tabId=${this.#tab.id}`)
    this.#tab.update({ history: withEngineIds(stored, history) })
  }
}

/** Whether a core that has ended had stored the change before matters only for an entry, which would be there twice. */
async function storeInterrupted(
  tabId: string,
  change: HistoryChange,
): Promise<OperationResult<TabHistoryPlace>> {
  if (change.kind === 'append') {
    const known = await tabServiceClient.getTab(tabId)
    if (known.outcome === 'success' && currentUrl(historyOf(known.value)) === change.url)
      return { ...known, value: placeOf(known.value) }
  }
  return storeChange(tabId, change)
}

function placeOf({ navigationEntries, currentHistoryIndex: currentIndex }: BrowserTab): TabHistoryPlace {
  return { entryCount: navigationEntries.length, currentIndex }
}

/** The tab has closed while its change was on the way. */
function hasGone(error: unknown): boolean {
  const declared = declaredErrorOf(error)
  return BrowserError.is(declared) && declared.tag === 'notFound' && declared.entity === 'BrowserTab'
}

function storeChange(tabId: string, change: HistoryChange): Promise<OperationResult<TabHistoryPlace>> {
  switch (change.kind) {
    case 'append':
      return tabServiceClient.commitNavigation(tabId, change.url)
    case 'address':
      return tabServiceClient.updateNavigationUrl(tabId, change.index, change.url)
    case 'title':
      return tabServiceClient.updateNavigationTitle(tabId, change.index, change.title)
    case 'position':
      return tabServiceClient.persistHistoryPosition(tabId, change.index)
    case 'visit':
      return tabServiceClient.visitEntry(tabId, change.index, change)
    case 'forgetOldest':
      return tabServiceClient.forgetOldestEntries(tabId, change.count)
  }
}

export function isSameHistory(one: TabNavigationHistory, other: TabNavigationHistory): boolean {
  return (
    one.currentIndex === other.currentIndex &&
    one.entries.length === other.entries.length &&
    one.entries.every(({ url }, index) => url === other.entries[index]?.url)
  )
}

function withEngineIds(stored: TabNavigationHistory, shown: TabNavigationHistory): TabNavigationHistory {
  const entries = stored.entries.map((entry, index) => {
    const known = shown.entries[index]
    return known?.url === entry.url ? { ...entry, engineId: known.engineId } : entry
  })
  return { ...stored, entries }
}
