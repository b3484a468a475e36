import { BrowserWindowSettings } from '../../../protocol/workspace/windows.ts'
import type { OperationResult } from '../../core_bridge/runtime/repository_support.ts'
import { tabServiceClient } from '../../core_bridge/workspace/tab_service_client.ts'
import { windowServiceClient } from '../../core_bridge/workspace/window_service_client.ts'
import { glassModalStack } from '../../design/overlays/overlay_stack.ts'
import { canOpenLink } from '../../platform/link_checks.ts'
import { homeUrl } from '../tabs/internal_pages.ts'
import { type CommandResult, noPage, refused, skipped } from './command_result.ts'
import { awaitsTabs, leaveEmptiedWindow, removeIfLeft } from './tab_commands.ts'
import { mayClose } from './unsaved_pages.ts'
import { type WorkspaceWindow, windowById, windowOfTab } from './workspace_graph.ts'
import { restoreWorkspace, select, shownWorkspace, wakeTab } from './workspace_state.ts'

export interface NewWindow {
  readonly name?: string | undefined
  /** One tab for each. Without any, and without a tab to move, the window gets the home page. */
  readonly urls?: readonly string[]
  readonly moveTabId?: string | undefined
  readonly focus: boolean
}

/** Answers the new window's id. A window that can't be filled as asked is closed again. */
export async function openWindow({
  name,
  urls = [],
  moveTabId,
  focus,
}: NewWindow): Promise<CommandResult<string>> {
  if (!urls.every(canOpenLink)) return refused('workspace.createUnselectedWindow', noPage)
  const created = await windowServiceClient.createUnselectedWindow(name)
  if (created.outcome !== 'success') return created
  const window = created.value
  const filled = await fillWindow(window, urls.length > 0 || moveTabId ? urls : [homeUrl], moveTabId)
  if (filled.outcome !== 'success') await windowServiceClient.closeWindow(window.id)
  await restoreWorkspace()
  if (filled.outcome !== 'success') return filled
  if (focus) await focusWindow(window.id)
  for (const tabId of filled.value) wakeTab(tabId)
  return { outcome: 'success', value: window.id }
}

/** Answers the ids of its new tabs. */
async function fillWindow(
  window: WorkspaceWindow,
  urls: readonly string[],
  moveTabId: string | undefined,
): Promise<OperationResult<readonly string[]>> {
  const created: string[] = []
  for (const url of urls) {
    const tab = await tabServiceClient.createTab(window.id, { url })
    if (tab.outcome !== 'success') return tab
    created.push(tab.value.id)
  }
  if (moveTabId === undefined) return { outcome: 'success', value: created }
  const source = windowOfTab(shownWorkspace(), moveTabId)
  if (!source || !BrowserWindowSettings.equal(source.settings, window.settings)) {
    return refused('workspace.createUnselectedWindow', 'The tab cannot move to this browsing context')
  }
  const moved = await tabServiceClient.moveTabs([moveTabId], { targetWindowId: window.id })
  await removeIfLeft(source.id)
  return moved.outcome === 'success' ? { ...moved, value: created } : moved
}

/** Like `activateTab`, with the tab that is in front there. */
export async function focusWindow(windowId: string): Promise<CommandResult<void>> {
  glassModalStack.leavePages()
  const window = windowById(shownWorkspace(), windowId)
  return window ? select(windowId, window.activeTabId) : refused('workspace.focusWindow', 'window not found')
}

export function renameWindow(windowId: string, name: string): Promise<CommandResult<void>> {
  return changeWindow(windowId, () => windowServiceClient.renameWindow(windowId, name))
}

/** One that gets another tab meanwhile stays. */
export async function closeWindow(windowId: string): Promise<CommandResult<void>> {
  const tabIds = new Set(windowById(shownWorkspace(), windowId)?.tabIds)
  if (!(await mayClose([...tabIds])) || awaitsTabs(windowId)) return skipped
  const hasMore = windowById(shownWorkspace(), windowId)?.tabIds.some((id) => !tabIds.has(id))
  if (hasMore) return skipped
  return changeWindow(windowId, () => windowServiceClient.closeWindow(windowId))
}

/**
 * As a person closes it: with all its tabs. The only ordinary window stays for new ones, and so does the one in which
 * assistants work.
 */
export function closeWholeWindow(windowId: string): Promise<CommandResult<void>> {
  const { windows } = shownWorkspace()
  const isNeeded = !windows.some(({ id, type }) => id !== windowId && type === 'normal')
  const isOfAgents = windowById(shownWorkspace(), windowId)?.type === 'agent'
  return isNeeded || isOfAgents ? closeAllTabs(windowId) : closeWindow(windowId)
}

/**
 * A window with a name stays, behind one that has tabs. `prepare` may take its time, to show the tabs going; a window
 * whose tabs have changed meanwhile is left alone.
 */
export async function closeAllTabs(
  windowId: string,
  prepare: (tabIds: readonly string[]) => Promise<void> = async () => {},
): Promise<CommandResult<void>> {
  const tabIds = windowById(shownWorkspace(), windowId)?.tabIds ?? []
  if (tabIds.length === 0 || !(await mayClose(tabIds))) return skipped
  await prepare(tabIds)
  const isSame =
    !awaitsTabs(windowId) && windowById(shownWorkspace(), windowId)?.tabIds.join() === tabIds.join()
  if (!isSame) return skipped
  const closed = await changeWindow(windowId, async () => {
    const closed = await windowServiceClient.closeAllTabs(windowId)
    await removeIfLeft(windowId)
    return closed
  })
  await leaveEmptiedWindow(windowId)
  return closed
}

async function changeWindow(
  windowId: string,
  change: () => Promise<OperationResult<void>>,
): Promise<CommandResult<void>> {
  if (!windowById(shownWorkspace(), windowId)) return skipped
  const changed = await change()
  const restored = await restoreWorkspace()
  return changed.outcome === 'success' ? restored : changed
}
