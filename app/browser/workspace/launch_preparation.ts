import type { BrowserWindow } from '../../../protocol/workspace/windows.ts'
import type { OperationResult } from '../../core_bridge/runtime/repository_support.ts'
import { tabServiceClient } from '../../core_bridge/workspace/tab_service_client.ts'
import { windowServiceClient } from '../../core_bridge/workspace/window_service_client.ts'
import {
  type WorkspaceGraphSnapshot,
  workspaceGraphClient,
} from '../../core_bridge/workspace/workspace_graph_client.ts'
import { StateError } from '../../platform/state_error.ts'
import { homeUrl } from '../tabs/internal_pages.ts'
import { currentUrl, historyOf } from '../tabs/navigation_history.ts'

export type WorkspaceLaunch = 'restore' | 'newWindow' | 'onboarding'

const onboardingUrl = 'vexlan://onboarding'

/** A step that did not work ends the preparation with its result. */
class FailedStep extends Error {
  readonly result: OperationResult<never>

  constructor(result: OperationResult<never>) {
    super('a step of the launch has failed')
    this.result = result
  }
}

async function need<T>(step: Promise<OperationResult<T>>): Promise<T> {
  const result = await step
  if (result.outcome !== 'success') throw new FailedStep(result)
  return result.value
}

const readWorkspace = (options?: { frontOnly: boolean }) =>
  need(workspaceGraphClient.getWorkspaceGraph(options))

export interface PreparationOptions {
  /** The tabs of other windows may be missing from the answer. */
  readonly frontOnly: boolean
  /** What was in front stays there, behind the home page. */
  readonly isCalm?: boolean
}

/** Makes the core's workspace usable for a launch of one kind: there are windows, and something is in front. */
export class WorkspaceLaunchPreparer {
  /** Repeating the launch of a new window gives the same one. */
  #newWindowId: string | undefined

  async prepare(
    launch: WorkspaceLaunch,
    options?: PreparationOptions,
  ): Promise<OperationResult<WorkspaceGraphSnapshot>> {
    // Whoever has closed all its tabs before doesn't expect a window again.
    if (options) void windowServiceClient.removeEmptyWindows()
    try {
      const workspace = await ensureWindows(await readWorkspace(options))
      const isChanged = options?.isCalm
        ? await showOwnPage(workspace, homeUrl)
        : await this.#bringToFront(launch, workspace, { isStart: options !== undefined })
      return { outcome: 'success', value: isChanged ? await readWorkspace() : workspace }
    } catch (error) {
      if (error instanceof FailedStep) return error.result
      return { outcome: 'failure', operation: 'workspace.initializeOnboarding', error }
    }
  }

  /** Answers whether it had to change something. */
  #bringToFront(
    launch: WorkspaceLaunch,
    workspace: WorkspaceGraphSnapshot,
    { isStart }: { readonly isStart: boolean },
  ): Promise<boolean> {
    if (launch === 'onboarding') return showOwnPage(workspace, onboardingUrl)
    return launch === 'newWindow' ? this.#showNewWindow(workspace) : showSomething(workspace, { isStart })
  }

  async #showNewWindow({ windows }: WorkspaceGraphSnapshot): Promise<boolean> {
    const known = windows.find(({ id }) => id === this.#newWindowId)
    const window = known ?? (await need(windowServiceClient.createWindow()))
    this.#newWindowId = window.id
    await need(
      tabServiceClient.focusTab(window.activeTabId ?? window.tabIds[0] ?? (await createHomeTab(window))),
    )
    return true
  }
}

async function createHomeTab({ id }: BrowserWindow): Promise<string> {
  return (await need(tabServiceClient.createTab(id, { url: homeUrl }))).id
}

/** There is always an ordinary window, with a tab when it is a new one, and the private one. */
async function ensureWindows(workspace: WorkspaceGraphSnapshot): Promise<WorkspaceGraphSnapshot> {
  const has = (type: BrowserWindow['type']) => workspace.windows.some((window) => window.type === type)
  const created = has('normal') ? undefined : await need(windowServiceClient.createWindow())
  const added = has('private') ? undefined : await need(windowServiceClient.getOrCreatePrivateWindow())
  if (created?.tabIds.length === 0) await createHomeTab(created)
  if (created) return readWorkspace()
  // Every start comes here: reading hundreds of tabs once more would delay it for an empty window.
  return added ? { ...workspace, windows: [...workspace.windows, added] } : workspace
}

async function showSomething(
  { windows, currentWindowId }: WorkspaceGraphSnapshot,
  { isStart }: { readonly isStart: boolean },
): Promise<boolean> {
  const current = windows.find(({ id }) => id === currentWindowId)
  // An empty window would look as if all tabs were lost.
  const filled = isStart && windows.find(({ type, tabIds }) => type === 'normal' && tabIds.length > 0)
  if (filled && current?.tabIds.length === 0) {
    await need(tabServiceClient.focusTab(filled.activeTabId ?? (filled.tabIds[0] as string)))
    return true
  }
  const target = current ?? windows.find(({ type }) => type === 'normal') ?? windows[0]
  if (!target) return false
  const [firstTabId] = target.tabIds
  const lacksActiveTab = target.activeTabId === undefined && firstTabId !== undefined
  if (lacksActiveTab) await need(tabServiceClient.focusTab(firstTabId))
  else if (!current) await need(windowServiceClient.focusWindow(target.id))
  return lacksActiveTab || !current
}

/** In the ordinary window that was in front, in a tab of its own. */
async function showOwnPage(
  { windows, tabsById, currentWindowId }: WorkspaceGraphSnapshot,
  url: string,
): Promise<boolean> {
  const ordinary = windows.filter(({ type }) => type === 'normal')
  const window = ordinary.find(({ id }) => id === currentWindowId) ?? ordinary[0]
  if (!window) throw new StateError('Missing normal browser window for onboarding')
  const shown = window.tabIds.find((id) => {
    const tab = tabsById.get(id)
    return tab && currentUrl(historyOf(tab)) === url
  })
  if (shown !== undefined && shown === window.activeTabId && window.id === currentWindowId) return false
  const created = shown ?? (await need(tabServiceClient.createTab(window.id, { url }))).id
  await need(tabServiceClient.focusTab(created))
  return true
}
