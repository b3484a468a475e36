import {
  agentPageCommands,
  agentPageEvents,
  type StepOutcome,
} from '../../../../protocol/agent_page_words.ts'
import type { AgentPageDialog, AgentPageView } from '../../../../protocol/agent_pages.ts'
import type { PointerReport } from '../../../../protocol/page_reports.ts'
import { pageAreaProvider } from '../../../browser/chrome/page_area.ts'
import { holdPage } from '../../../browser/pages/lifecycle/page_lifecycle.ts'
import type { BrowserTabRuntime } from '../../../browser/tabs/browser_tab.ts'
import { allOpenTabs, findTab } from '../../../browser/tabs/open_tabs.ts'
import { addTabPageService } from '../../../browser/tabs/page_services.ts'
import { activeTabIdProvider, workspaceGraphProvider } from '../../../browser/workspace/workspace.ts'
import { serveHost } from '../../../platform/host_channels.ts'
import { store } from '../../../platform/store.ts'
import type { VexlanWebViewController } from '../../../webview/page_view.ts'
import {
  agentWorkspaceController,
  agentWorkspaceControllerProvider,
  isLeft,
  phaseOf,
} from '../workspace/agent_workspace.ts'
import { agentWorkspaceRepository } from '../workspace/agent_workspace_repository.ts'

/** A dialog of the page, which stands still until it is answered. */
interface OpenDialog extends AgentPageDialog {
  readonly answer: (isAccepted: boolean, text?: string) => void
}

/** A tab that an assistant holds, as long as the person has not taken it over. */
export class AttendedTab {
  readonly tab: BrowserTabRuntime
  wasClaimed = false
  neededUntilMs = 0
  dialog: OpenDialog | undefined
  /** Since they were asked for last. */
  openedTabIds: string[] = []
  wantedWindows = 0
  /** What the page wanted and did not get. */
  refusals: string[] = []
  /** The last step, when nothing came of it, and how often it was wanted again. */
  idleStep: { readonly step: string; count: number } | undefined
  /** As it was before it asked something: while it does, nothing can be seen of it. */
  viewBeforeDialog: AgentPageView | undefined
  /** A step that goes on when the dialog is answered. */
  interrupted: Promise<StepOutcome> | undefined
  /** The name of what was pressed last. */
  pressed: string | undefined
  /** What is being done in it, and on which sites that may be. */
  work: { readonly sites: readonly string[] } | undefined
  readonly #taken = new AbortController()
  #dialogOpened = Promise.withResolvers<void>()
  readonly #ends: (() => void)[] = []

  constructor(tab: BrowserTabRuntime) {
    this.tab = tab
    // A page that stands still draws nothing, and hears of no scrolling.
    this.#ends.push(holdPage(tab, 'page-operation'))
    const place = () => tab.drawUnseen(store.get(pageAreaProvider))
    place()
    this.#ends.push(store.sub(pageAreaProvider, place))
    if (tab.page) this.followPage(tab.page)
  }

  followPage(page: VexlanWebViewController): void {
    page.callEngine(agentPageCommands.attend, { isAttended: true }, undefined).catch(page.ignoreIfClosed)
  }

  /** Ends when the person takes the tab. */
  get taken(): AbortSignal {
    return this.#taken.signal
  }

  /** Nothing more is begun here, whenever the core hears of it. */
  stop(): void {
    this.#taken.abort()
  }

  /** Ends when the page asks something. */
  get untilDialog(): Promise<void> {
    return this.#dialogOpened.promise
  }

  /** With the text entered, or nothing when it is declined. */
  ask(dialog: AgentPageDialog): Promise<string | undefined> {
    const { promise, resolve } = Promise.withResolvers<string | undefined>()
    this.dialog = {
      ...dialog,
      answer: (isAccepted, text = '') => {
        this.dialog = undefined
        this.#dialogOpened = Promise.withResolvers()
        resolve(isAccepted ? text : undefined)
      },
    }
    this.#dialogOpened.resolve()
    return promise
  }

  /** The page is the person's from now on. */
  end(): void {
    this.stop()
    for (const end of this.#ends) end()
    this.dialog?.answer(false)
    this.tab.drawUnseen(undefined)
    const { page } = this.tab
    if (!page) return
    page.callEngine(agentPageCommands.attend, { isAttended: false }, undefined).catch(page.ignoreIfClosed)
  }
}

const attended = new Map<string, AttendedTab>()
const leftBehind = new WeakSet<BrowserTabRuntime>()

/**
 * An assistant has left it, and the person has not looked since. Nobody hears what its page asks, and one that waits for
 * an answer would hold up all others of its site.
 */
export function isLeftBehind(tab: BrowserTabRuntime): boolean {
  return leftBehind.has(tab)
}

/** So long a claim may take to be heard of. */
const unclaimedMs = 60_000

export function attendedTab(tabId: string): AttendedTab | undefined {
  return attended.get(tabId)
}

/** Also before the claim is heard of. */
export function attend(tab: BrowserTabRuntime): AttendedTab {
  const each = begin(tab)
  each.neededUntilMs = Date.now() + unclaimedMs
  if (!each.wasClaimed) setTimeout(follow, unclaimedMs)
  return each
}

function begin(tab: BrowserTabRuntime): AttendedTab {
  const known = attended.get(tab.id)
  if (known?.tab === tab) return known
  const begun = new AttendedTab(tab)
  attended.set(tab.id, begun)
  return begun
}

function follow(): void {
  const { claims } = agentWorkspaceController.state
  const isHeld = (tabId: string) => {
    const claim = claims.get(tabId)
    return claim !== undefined && !isLeft(claim) && phaseOf(claim) !== 'waiting_user_takeover'
  }
  for (const [tabId, each] of attended) {
    const isComing = !claims.has(tabId) && !each.wasClaimed && Date.now() < each.neededUntilMs
    if ((isHeld(tabId) || isComing) && findTab(tabId) === each.tab) continue
    attended.delete(tabId)
    if (store.get(activeTabIdProvider) !== tabId) leftBehind.add(each.tab)
    each.end()
  }
  for (const tabId of claims.keys()) {
    const tab = findTab(tabId)
    if (tab && isHeld(tabId)) begin(tab).wasClaimed = true
  }
}

/** Begins with the window. */
export function followClaimedTabs(): void {
  store.sub(agentWorkspaceControllerProvider, follow)
  store.sub(workspaceGraphProvider, follow)
  store.sub(activeTabIdProvider, () => {
    const tab = findTab(store.get(activeTabIdProvider) ?? '')
    if (tab) leftBehind.delete(tab)
  })
  addTabPageService((tab) => ({
    onWebViewCreated: (view) =>
      view.onPageMessage('pointer', (report) => {
        const claim = agentWorkspaceController.state.claims.get(tab.id)
        if (claim && isLeft(claim) && (report as PointerReport).phase === 'down')
          void agentWorkspaceRepository.noteChange(tab.id)
      }),
  }))
  // Whoever presses something where an assistant acts has taken the tab.
  serveHost(agentPageEvents.personActed, ({ viewId }) => {
    const tab = allOpenTabs().find(({ page }) => page?.id === viewId)
    if (!tab || !attended.has(tab.id)) return
    attended.get(tab.id)?.stop()
    void agentWorkspaceController.takeOverClaim(tab.id)
  })
}
