import type { Atom } from 'jotai'
import { pair } from '../../l10n/l10n.ts'
import { storeBeforeClosing } from '../../platform/late_storage.ts'
import { StateError } from '../../platform/state_error.ts'
import type { BrowserTabRuntime } from './browser_tab.ts'
import type { BrowserTabState } from './tab_state.ts'

const openTabs = new Map<string, BrowserTabRuntime>()
/** A screen may still show a tab that has closed, on its way out. */
const providers = new Map<string, WeakRef<Atom<BrowserTabState>>>()

export function addOpenTab(tab: BrowserTabRuntime): void {
  openTabs.set(tab.id, tab)
  providers.set(tab.id, new WeakRef(tab.stateProvider))
  tab.lifetime.addEventListener('abort', () => openTabs.delete(tab.id))
}

/** None when the tab has closed meanwhile. */
export function findTab(tabId: string): BrowserTabRuntime | undefined {
  return openTabs.get(tabId)
}

export function allOpenTabs(): readonly BrowserTabRuntime[] {
  return [...openTabs.values()]
}

storeBeforeClosing(() => Promise.all(allOpenTabs().map(({ navigation }) => navigation.storeWish())))

/** The state of one tab, for screens. */
export function browserTabProvider(tabId: string): Atom<BrowserTabState> {
  const provider = providers.get(tabId)?.deref()
  if (provider) return provider
  throw new StateError(
    pair(`标签页尚未准备好，请稍后重试：${tabId}`, `The tab is not ready. Try again shortly: ${tabId}`),
  )
}
