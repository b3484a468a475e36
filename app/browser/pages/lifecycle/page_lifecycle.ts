/**
 * What becomes of live pages that nobody looks at, and what is kept of all pages. Behind others a page is frozen, then
 * its tab goes to sleep; sooner when memory runs short, and only then where a person has done something. What was
 * entered and not sent, audio that may play and work under way keep it. The core holds what brings a page back to where
 * it was, however it ended.
 */
import { type Atom, atom } from 'jotai'
import { memoryPressure } from '../../../../protocol/host_channels.ts'
import { appLifecycleProvider } from '../../../platform/app_lifecycle.ts'
import { serveHost } from '../../../platform/host_channels.ts'
import { storeBeforeClosing } from '../../../platform/late_storage.ts'
import { store } from '../../../platform/store.ts'
import { within } from '../../../platform/time_limit.ts'
import { preferenceStore } from '../../../settings/preferences/preference_store.ts'
import { logWarning } from '../../../telemetry/app_logger.ts'
import type { BrowserTabRuntime } from '../../tabs/browser_tab.ts'
import { allOpenTabs } from '../../tabs/open_tabs.ts'
import { addTabPageService, tabPageAnswers } from '../../tabs/page_services.ts'
import { activeTabIdProvider } from '../../workspace/workspace.ts'
import { forgetPictureOfOthers } from '../pictures/tab_picture.ts'
import { type Clock, systemClock } from './clock.ts'
import { followFirstPaint } from './first_paint.ts'
import { KeptPageState } from './kept_page_state.ts'
import { keptStates } from './kept_states.ts'
import type { LeftPage } from './left_pages.ts'
import { recordPageEvent } from './lifecycle_journal.ts'
import { followLostPages } from './lost_page.ts'
import { pageDiagnostics } from './page_diagnostics.ts'
import { type MemoryPressure, PageExecution, type PageSituation } from './page_execution.ts'
import { followWebViewPreferences, siteUserAgents } from './page_settings.ts'
import { followPulls } from './pull_to_refresh.ts'
import { greetNewPages, restoreDocuments } from './restored_documents.ts'

/** How many works are under way in a tab's page. */
const heldTabs = atom<ReadonlyMap<string, number>>(new Map())

/** Lets a tab's page run until the answer is called, seen or not: somebody works with it. */
export function holdPage(tab: BrowserTabRuntime, reason: string): () => void {
  const change = (difference: 1 | -1) => {
    const held = new Map(store.get(heldTabs))
    const count = (held.get(tab.id) ?? 0) + difference
    if (count > 0) held.set(tab.id, count)
    else held.delete(tab.id)
    store.set(heldTabs, held)
    recordPageEvent(tab, difference > 0 ? 'retained' : 'released', reason, count)
  }
  change(1)
  let isHeld = true
  return () => {
    if (isHeld) change(-1)
    isHeld = false
  }
}

/** What was typed into the tab's page, and where it is scrolled to, for when the tab has it again. */
export async function storePageState(tab: BrowserTabRuntime): Promise<void> {
  await keptStates.get(tab)?.store()
}

/** For whoever comes back to one of our own pages, when another step of the tab is what a start begins with. */
export function keepLeftPage(tab: BrowserTabRuntime, page: LeftPage): void {
  keptStates.get(tab)?.addLeft(page)
}

/**
 * Loads a page anew that somebody is in the middle of: it stands where it was, with what was typed. Where something would
 * be lost, `mayLose` decides. Answers whether it was loaded.
 */
export async function reloadInPlace(
  tab: BrowserTabRuntime,
  mayLose: () => Promise<boolean>,
): Promise<boolean> {
  const isKept = (await keptStates.get(tab)?.store()) && !(await tab.page?.departure.holdsChanges())
  if (!isKept && !(await mayLose())) return false
  tab.putToSleep()
  tab.openPage()
  return true
}

/** Before the workspace opens its first page. */
export function startPageLifecycle(clock: Clock = systemClock): void {
  const pages = new Map<BrowserTabRuntime, PageExecution>()
  serveHost(memoryPressure.onMemoryPressure, makeRoomIn(pages))
  followWebViewPreferences()
  storeBeforeClosing(() => Promise.all(allOpenTabs().map((tab) => keptStates.get(tab)?.storeNowIfDue())))
  addTabPageService(pageDiagnostics)
  addTabPageService(followLostPages)
  addTabPageService(followPulls)
  addTabPageService(forgetPictureOfOthers)
  addTabPageService((tab) => followFirstPaint(tab, clock))
  tabPageAnswers.add('siteSettings', () => siteUserAgents)
  greetNewPages()
  addTabPageService((tab) => {
    let state: KeptPageState | undefined
    return {
      onWebViewCreated(view) {
        if (tab.page !== view) return
        state = new KeptPageState(tab, view, { clock, restored: restoreDocuments(tab, view) })
        keptStates.set(tab, state)
        const execution = new PageExecution(tab, view, state, clock)
        pages.set(tab, execution)
        recordPageEvent(tab, 'created', '网页挂载')
        tab.pageLifetime.addEventListener('abort', () => {
          pages.delete(tab)
          recordPageEvent(tab, 'disposed', tab.lifetime.aborted ? 'tab_closed' : 'execution_sleep')
        })
        followSituation(tab, execution)
      },
      onNavigationRequest: (_, action) => state?.onNavigation(action),
      onReceivedHttpError: (_, request) => state?.onHttpError(request),
      onPageCommitVisible: () => state?.onNewDocument(),
      onUpdateVisitedHistory: () => state?.onStep(),
    }
  })
}

function followSituation(tab: BrowserTabRuntime, execution: PageExecution): void {
  const follow = () => execution.follow(situationOf(tab))
  const sources = [tab.stateProvider, appLifecycleProvider, activeTabIdProvider, heldTabs]
  const ends = sources.map((source: Atom<unknown>) => store.sub(source, follow))
  ends.push(preferenceStore.watch('backgroundAudioAllowed', follow))
  tab.pageLifetime.addEventListener('abort', () => {
    for (const end of ends) end()
  })
  follow()
}

function situationOf(tab: BrowserTabRuntime): PageSituation {
  const { isLoading, autoDiscardable, mutedBy } = tab.state
  const isAppInFront = ['resumed', 'inactive'].includes(store.get(appLifecycleProvider))
  const isActive = store.get(activeTabIdProvider) === tab.id
  const isShown = tab.isPageShown && isAppInFront
  return {
    isShown,
    isHeld: store.get(heldTabs).has(tab.id),
    isLoading,
    maySleep: autoDiscardable && !isActive,
    mayPlayAudio: isShown || isActive || preferenceStore.read('backgroundAudioAllowed'),
    isMuted: mutedBy !== undefined,
  }
}

/** One page that does not answer must not keep the others awake. */
const reviewLimitMs = 10_000

/**
 * Puts one tab to sleep for each word of the host, the one that was left longest ago; those in which somebody has done
 * something come last. What can't go is passed over. The host goes on telling while memory is short.
 */
function makeRoomIn(
  pages: ReadonlyMap<BrowserTabRuntime, PageExecution>,
): (level: string | undefined) => Promise<void> {
  let wanted: MemoryPressure | undefined
  let isUnderWay = false
  return async (level) => {
    if (level !== 'moderate' && level !== 'critical') return
    wanted = wanted === 'critical' ? wanted : level
    if (isUnderWay) return
    isUnderWay = true
    // Signals of one moment are one.
    await undefined
    while (wanted) {
      const pressure: MemoryPressure = wanted
      wanted = undefined
      // Of those that nobody has seen yet, the page opened last comes first.
      const leastMissed = [...pages]
        .reverse()
        .sort(
          ([, one], [, other]) =>
            Number(one.holdsWork) - Number(other.holdsWork) || one.leftAs - other.leftAs,
        )
      for (const [tab, page] of leastMissed) if (await isAsleepAfter(page.review(pressure), tab)) break
    }
    isUnderWay = false
  }
}

async function isAsleepAfter(
  review: Promise<boolean>,
  { id, isPrivate }: BrowserTabRuntime,
): Promise<boolean> {
  try {
    return await within(reviewLimitMs, review)
  } catch (error) {
    const scope = 'WorkspaceExecutionCoordinator'
    if (!isPrivate) logWarning(`workspace_reclaim_failed tabId=${id}`, { scope, error })
    return false
  }
}
