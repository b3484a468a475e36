import { storePageState } from '../../browser/pages/lifecycle/page_lifecycle.ts'
import type { BrowserTabRuntime } from '../../browser/tabs/browser_tab.ts'
import { addTabPageService } from '../../browser/tabs/page_services.ts'
import { pageOf } from '../../browser/tabs/tab_state.ts'
import { store } from '../../platform/store.ts'
import { within } from '../../platform/time_limit.ts'

/** Extensions put a page of theirs in the place of a site to end that: it must not play on behind it. */
addTabPageService((tab) => ({
  onWebViewCreated() {
    const stop = store.sub(tab.stateProvider, () => void endReplacedPage(tab))
    tab.pageLifetime.addEventListener('abort', stop)
  },
}))

/** A page that doesn't answer is not kept alive for longer. */
const patienceMs = 1500

async function endReplacedPage(tab: BrowserTabRuntime): Promise<void> {
  const { page } = tab
  const isReplaced = () => pageOf(tab.state) === 'extension' && tab.page === page
  if (!page || !isReplaced() || (await within(patienceMs, page.departure.holdsChanges()).catch(() => false)))
    return
  await storePageState(tab)
  if (isReplaced()) tab.putToSleep()
}
