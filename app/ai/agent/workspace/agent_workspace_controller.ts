import { type Atom, atom } from 'jotai'
import type {
  AgentTabLifecycleEventDto,
  AgentWorkspaceSnapshot,
} from '../../../../protocol/agent_workspace.ts'
import { refreshTabPicture } from '../../../browser/pages/pictures/tab_picture.ts'
import { allOpenTabs, findTab } from '../../../browser/tabs/open_tabs.ts'
import {
  activeTabIdProvider,
  activeWindowProvider,
  restoreWorkspace,
} from '../../../browser/workspace/workspace.ts'
import { keepListening } from '../../../core_bridge/runtime/keep_listening.ts'
import type { OperationResult } from '../../../core_bridge/runtime/repository_support.ts'
import { SerialTaskChain } from '../../../core_bridge/runtime/serial_task_chain.ts'
import { store } from '../../../platform/store.ts'
import { AppLogger, logWarning } from '../../../telemetry/app_logger.ts'
import type { AgentWorkspaceRepository } from './agent_workspace_repository.ts'
import { type AgentWorkspaceControllerState, withKnownClaims, withoutClaim } from './agent_workspace_state.ts'

const scope = 'AgentWorkspace'
/** The core may be busy, or on its way back. */
const readAgainAfterMs = 2000

/** Which window and which of its tabs the person has in front; empty in an empty window. */
const focusProvider = atom((get) => {
  const tabId = get(activeTabIdProvider)
  return tabId === undefined ? '' : `${get(activeWindowProvider)?.id} ${tabId}`
})

/** Mirrors what the core says of the tabs in which assistants work, and tells it which tab the person looks at. */
export class AgentWorkspaceController {
  readonly stateProvider: Atom<AgentWorkspaceControllerState>
  readonly #state = atom<AgentWorkspaceControllerState>({ claims: new Map() })
  readonly #core: AgentWorkspaceRepository
  #firstRead: Promise<unknown> | undefined
  readonly #steps = new SerialTaskChain()
  #readAgain: ReturnType<typeof setTimeout> | undefined
  #presentationCount = 0
  #reportedFocus: string | undefined

  constructor(core: AgentWorkspaceRepository) {
    this.#core = core
    this.stateProvider = this.#state
  }

  get state(): AgentWorkspaceControllerState {
    return store.get(this.#state)
  }

  /** Whoever shows claims calls it; the first one begins to listen. */
  ensureStateLoaded(): Promise<unknown> {
    this.#firstRead ??= this.#begin()
    return this.#firstRead
  }

  /** In its turn between the events, so that no older state comes back. */
  refreshState(): Promise<AgentWorkspaceSnapshot | undefined> {
    return this.#steps.add(() => this.#readState())
  }

  async releaseClaim(tabId: string): Promise<OperationResult<void>> {
    await writtenHistory(tabId)
    const result = await this.#core.release(tabId)
    if (result.outcome === 'success') {
      this.#set(withoutClaim(this.state, tabId))
      await this.refreshState()
    }
    return result
  }

  async takeOverClaim(tabId: string): Promise<OperationResult<void>> {
    this.clearPresentationRequestForTab(tabId)
    await writtenHistory(tabId)
    const result = await this.#core.takeOver(tabId)
    if (result.outcome === 'success') {
      this.clearPresentationRequestForTab(tabId)
      await this.refreshState()
      await syncWorkspaceGraph()
    }
    return result
  }

  async returnClaim(tabId: string): Promise<OperationResult<void>> {
    // Whoever gives it back needn't be led there any more.
    this.clearPresentationRequestForTab(tabId)
    await writtenHistory(tabId)
    const result = await this.#core.returnTab(tabId)
    if (result.outcome === 'success') await this.refreshState()
    return result
  }

  clearPresentationRequestForTab(tabId: string): void {
    const { presentationRequest } = this.state
    if (presentationRequest?.tabId === tabId)
      this.clearPresentationRequestBySequence(presentationRequest.sequence)
  }

  /** A newer request stays. */
  clearPresentationRequestBySequence(sequence: number): void {
    if (this.state.presentationRequest?.sequence === sequence)
      this.#set({ ...this.state, presentationRequest: undefined })
  }

  #begin(): Promise<unknown> {
    const { promise, resolve } = Promise.withResolvers()
    keepListening<AgentTabLifecycleEventDto>('agent_lifecycle_stream', {
      scope,
      listen: async (listener) => {
        const stop = await this.#core.followEvents(listener)
        // A core that has started again knows nothing of the person, and has ended all claims.
        this.#reportedFocus = undefined
        this.#reportFocus()
        void this.refreshState().then(resolve)
        return stop
      },
      onItem: (event) => this.#hear(event),
    })
    store.sub(focusProvider, () => this.#reportFocus())
    return promise
  }

  #hear(event: AgentTabLifecycleEventDto): void {
    void this.#steps
      .add(() => this.#apply(event))
      .catch((error) => logWarning(`agent_lifecycle_event_failed error=${error}`, { scope, error }))
  }

  async #apply(event: AgentTabLifecycleEventDto): Promise<void> {
    switch (event.tag) {
      case 'lagged':
        return this.#readEverything()
      case 'presentationRequested': {
        const presentationRequest = { tabId: event.tabId, sequence: ++this.#presentationCount }
        return this.#set({ ...this.state, presentationRequest })
      }
      case 'claimRemoved':
        return this.#set(withoutClaim(this.state, event.tabId))
      case 'claimChanged': {
        const { claim } = event
        this.#set({ ...this.state, claims: new Map(this.state.claims).set(claim.tabId, claim) })
        if (!findTab(claim.tabId)) await syncWorkspaceGraph()
        return
      }
      case 'tabClosed':
        this.#set(withoutClaim(this.state, event.tabId))
        return syncWorkspaceGraph()
      case 'tabOpened':
      case 'tabPromoted':
        return syncWorkspaceGraph()
      case 'tabUpdated':
        return this.#takeTab(event)
    }
  }

  async #takeTab({
    tabId,
    loading,
    hasThumbnail,
  }: Extract<AgentTabLifecycleEventDto, { tag: 'tabUpdated' }>): Promise<void> {
    const known = findTab(tabId)
    if (!known?.page && !known?.navigation.stored.hasPendingWrites) await syncWorkspaceGraph()
    const tab = findTab(tabId)
    // A live page knows better.
    if (!tab?.page) tab?.update({ isLoading: loading })
    if (tab && hasThumbnail) await refreshTabPicture(tab)
  }

  async #readEverything(): Promise<void> {
    const snapshot = await this.#readState()
    if (!snapshot) return
    await syncWorkspaceGraph()
    const named = new Set([...snapshot.tabs, ...snapshot.claims].map(({ tabId }) => tabId))
    for (const tab of allOpenTabs()) if (named.has(tab.id)) await refreshTabPicture(tab)
  }

  async #readState(): Promise<AgentWorkspaceSnapshot | undefined> {
    clearTimeout(this.#readAgain)
    const result = await this.#core.getState()
    if (result.outcome !== 'success') {
      this.#readAgain = setTimeout(() => this.refreshState(), readAgainAfterMs)
      return undefined
    }
    const { agentWindowId, claims } = result.value
    this.#set({ ...this.state, agentWindowId, claims: withKnownClaims(claims, this.state.claims) })
    return result.value
  }

  #set(state: AgentWorkspaceControllerState): void {
    store.set(this.#state, state)
  }

  #reportFocus(): void {
    const focus = store.get(focusProvider)
    if (!focus || focus === this.#reportedFocus) return
    const [windowId = '', tabId = ''] = focus.split(' ')
    this.#reportedFocus = focus
    void this.#core.reportUserFocus(windowId, tabId).then((result) => {
      if (result.outcome !== 'failure') return
      // So that it is told when the person comes back to the tab.
      if (this.#reportedFocus === focus) this.#reportedFocus = undefined
      const { error } = result
      const message = `agent_report_user_focus_failed windowId=${windowId} tabId=${tabId} error=${error}`
      AppLogger.log('debug', message, { scope })
    })
  }
}

/** What assistants have opened, moved or closed shows at once. */
async function syncWorkspaceGraph(): Promise<void> {
  const result = await restoreWorkspace()
  if (result.outcome !== 'failure') return
  const { error } = result
  logWarning(`agent_workspace_graph_sync_failed error=${error}`, { scope, error })
}

async function writtenHistory(tabId: string): Promise<void> {
  await findTab(tabId)?.navigation.stored.written()
}
