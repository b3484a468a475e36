import type { AgentTabClaim, agentTabClaimPhases } from '../../../protocol/agent_workspace.ts'
import * as calls from '../../../protocol/agent_workspace.ts'
import { BrowserError } from '../../../protocol/errors.ts'
import { fail } from '../../runtime/answers.ts'
import type { Core } from '../../runtime/core.ts'
import { rowId, tabRow } from '../../workspace/rows.ts'
import { readShownPage } from '../../workspace/shown_page.ts'
import { isPrivate } from '../../workspace/stores.ts'
import { createTab } from '../../workspace/tabs.ts'
import { agentWindowId, findAgentWindow } from './agent_window.ts'

type Phase = (typeof agentTabClaimPhases)[number]
type Event = calls.AgentTabLifecycleEventDto
const Event = calls.AgentTabLifecycleEventDto

/** A run that works in tabs. What it holds ends with its signal. */
export interface TabTask {
  readonly id: string
  readonly threadId: string
  readonly agentId: string
  readonly signal: AbortSignal
}

/** `person`: what was begun there is broken off, and they have had the tab since. `gone`: it is theirs, or closed. */
export type TabAnswer<T> = { readonly is: 'done'; readonly value: T } | { readonly is: 'person' | 'gone' }

/** From the claim, or the return, until the person takes the tab and gives it back. */
class Stint {
  readonly taken = new AbortController()
  readonly back = Promise.withResolvers<'person' | 'gone'>()
}

interface Held {
  readonly task: TabTask
  claim: AgentTabClaim
  stint: Stint
  /** As it was last told. */
  told?: string
}

/** Which run holds which tab. Nothing of it is stored: claims end with their run, however that ends. */
export class AgentTabs {
  readonly #core: Core
  readonly #held = new Map<string, Held>()
  readonly #listeners = new Set<(event: Event) => void>()

  constructor(core: Core) {
    this.#core = core
    const { answer, answerStream } = core
    answer(calls.getAgentWorkspaceState, () => this.#snapshot())
    answer(calls.takeOverAgentTab, ({ tabId }) => this.#takeOver(this.#claimed(tabId)))
    answer(calls.returnAgentTab, ({ tabId }) => this.#takeBack(this.#claimed(tabId)))
    answer(calls.releaseAgentTab, ({ tabId }) => this.#end(this.#claimed(tabId)))
    answerStream(calls.followAgentTabs, (_, { item }) => {
      this.#listeners.add(item)
      return () => this.#listeners.delete(item)
    })
    core.workspace.changes.follow((ids) => this.#notice(ids))
  }

  holds(task: TabTask, tabId: string): boolean {
    return this.#held.get(tabId)?.task.id === task.id
  }

  /** A tab without an address, behind all others. */
  open(task: TabTask, actionText?: string): string {
    const stores = this.#core.workspace
    const { tabId, windowId } = stores.transaction(() => {
      const window = agentWindowId(stores)
      return { tabId: String(createTab(stores, window, {})), windowId: String(window) }
    })
    this.#tell(Event.of.tabOpened({ tabId, windowId, url: '' }))
    this.#claim(task, tabId, 'preparing', actionText)
    return tabId
  }

  /** Does something in a tab, as soon as the person lets it. Only one run can hold a tab. */
  async use<T>(
    task: TabTask,
    tabId: string,
    { phase, actionText }: { readonly phase: Phase; readonly actionText?: string | undefined },
    work: (signal: AbortSignal) => Promise<T>,
  ): Promise<TabAnswer<T>> {
    if (this.#awayFrom(task)) await this.whenAllBack(task)
    task.signal.throwIfAborted()
    const held = this.#claim(task, tabId, phase, actionText)
    const { taken, back } = held.stint
    try {
      return { is: 'done', value: await work(AbortSignal.any([task.signal, taken.signal])) }
    } catch (error) {
      task.signal.throwIfAborted()
      if (!taken.signal.aborted) throw error
      return { is: await back.promise }
    } finally {
      if (this.#held.get(tabId) === held && !isAway(held)) this.#change(held, { phase: 'idle_held' })
    }
  }

  /** Asks the person to go on in the tab, and waits until they are done there. */
  async handOver(task: TabTask, tabId: string): Promise<'person' | 'gone'> {
    const held = this.#claim(task, tabId, 'waiting_user_takeover')
    const { back } = held.stint
    this.#takeOver(held)
    this.present(tabId)
    return back.promise
  }

  /** Shows where a tab is that the person may want to see. */
  present(tabId: string): void {
    this.#tell(Event.of.presentationRequested({ tabId }))
  }

  /** A run goes on only when the person has given back all that it holds. */
  async whenAllBack(task: Pick<TabTask, 'id'>): Promise<void> {
    for (let away = this.#awayFrom(task); away; away = this.#awayFrom(task)) await away.stint.back.promise
  }

  #awayFrom({ id }: Pick<TabTask, 'id'>): Held | undefined {
    return [...this.#held.values()].find((held) => held.task.id === id && isAway(held))
  }

  #claimed(tabId: string): Held {
    const held = this.#held.get(tabId)
    if (held) return held
    const why = new Error(`no assistant holds the tab ${tabId}`)
    const fault = this.#core.faults.record(why, { kind: 'error', operation: 'agentWorkspace' })
    return fail(BrowserError, BrowserError.of.notFound({ entity: 'AgentTabClaim', id: tabId, fault }))
  }

  #claim(task: TabTask, tabId: string, phase: Phase, actionText?: string): Held {
    const known = this.#held.get(tabId)
    if (known && known.task.id !== task.id) throw new Error('another task works in this tab')
    if (known) {
      this.#change(known, { phase, actionText })
      return known
    }
    const id = rowId(tabId)
    if (isPrivate(id)) throw new Error('this tab is private')
    const { window_id } = tabRow(this.#core.workspace, id)
    const now = Date.now()
    const held: Held = {
      task,
      stint: new Stint(),
      claim: {
        tabId,
        windowId: String(window_id),
        taskId: task.id,
        threadId: task.threadId,
        phase,
        actionText,
        claimedAtMs: now,
        changedAtMs: now,
      },
    }
    if (![...this.#held.values()].some((each) => each.task.id === task.id))
      task.signal.addEventListener('abort', () => this.#endTask(task.id), { once: true })
    this.#held.set(tabId, held)
    this.#tell(Event.of.claimChanged({ claim: held.claim }))
    return held
  }

  #change(held: Held, change: Partial<Pick<AgentTabClaim, 'phase' | 'actionText' | 'windowId'>>): void {
    const { phase, actionText, windowId } = { ...held.claim, actionText: undefined, ...change }
    const { claim } = held
    if (phase === claim.phase && actionText === claim.actionText && windowId === claim.windowId) return
    held.claim = { ...claim, phase, actionText, windowId, changedAtMs: Date.now() }
    this.#tell(Event.of.claimChanged({ claim: held.claim }))
  }

  #takeOver(held: Held): void {
    if (isAway(held)) return
    held.stint.taken.abort()
    this.#change(held, { phase: 'waiting_user_takeover' })
  }

  #takeBack(held: Held): void {
    if (!isAway(held)) return
    const { back } = held.stint
    held.stint = new Stint()
    this.#change(held, { phase: 'idle_held' })
    back.resolve('person')
  }

  #end(held: Held): void {
    const { tabId } = held.claim
    this.#held.delete(tabId)
    held.stint.taken.abort()
    this.#tell(Event.of.claimRemoved({ tabId }))
    held.stint.back.resolve('gone')
  }

  #endTask(taskId: string): void {
    for (const held of [...this.#held.values()]) if (held.task.id === taskId) this.#end(held)
  }

  /** What has become of the tabs that runs hold. */
  #notice(ids: ReadonlySet<number>): void {
    const stores = this.#core.workspace
    for (const [tabId, held] of [...this.#held]) {
      const id = rowId(tabId)
      if (!ids.has(id)) continue
      const row = stores.of(id).get<{ window_id: number }>('SELECT window_id FROM tab WHERE id = ?', id)
      if (!row) {
        this.#end(held)
        this.#tell(Event.of.tabClosed({ tabId }))
        continue
      }
      const windowId = String(row.window_id)
      if (windowId !== held.claim.windowId) {
        this.#change(held, { ...held.claim, windowId })
        this.#tell(Event.of.tabPromoted({ tabId, targetWindowId: windowId }))
      }
      this.#tellPage(held)
    }
  }

  #tellPage(held: Held): void {
    const { tabId } = held.claim
    const { url, title, hasThumbnail } = readShownPage(this.#core.workspace, tabId)
    const told = JSON.stringify([url, title, hasThumbnail])
    if (told === held.told) return
    held.told = told
    // Whether it loads, and which icon it has, the window knows first.
    const page = { url, title, hasThumbnail, loading: false, hasFavicon: false }
    this.#tell(Event.of.tabUpdated({ tabId, ...page }))
  }

  #tell(event: Event): void {
    for (const hear of this.#listeners) hear(event)
  }

  #snapshot(): calls.AgentWorkspaceSnapshot {
    const stores = this.#core.workspace
    const held = [...this.#held.values()]
    const last = held.at(-1)
    return {
      agentWindowId: findAgentWindow(stores)?.toString(),
      tabs: held.map(({ claim: { tabId, phase } }) => {
        const { url, title } = readShownPage(stores, tabId)
        return { tabId, url, title, isLoading: phase === 'preparing' }
      }),
      claims: held.map(({ claim }) => claim),
      detail: last && {
        taskId: last.task.id,
        threadId: last.task.threadId,
        agentId: last.task.agentId,
        isWaiting: isAway(last),
      },
    }
  }
}

function isAway({ stint }: Held): boolean {
  return stint.taken.signal.aborted
}
