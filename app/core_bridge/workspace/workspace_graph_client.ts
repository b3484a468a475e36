import { Handle } from '../../../protocol/wire/wire.ts'
import { getWorkspaceGraph } from '../../../protocol/workspace/record_operations.ts'
import type { BrowserTab } from '../../../protocol/workspace/tabs.ts'
import type { BrowserWindow } from '../../../protocol/workspace/windows.ts'
import type { OperationResult } from '../runtime/repository_support.ts'
import { runWorkspaceAction } from './workspace_action.ts'

/** Every window and tab of the core at one moment. */
export interface WorkspaceGraphSnapshot {
  readonly windows: readonly BrowserWindow[]
  readonly tabsById: ReadonlyMap<string, BrowserTab>
  readonly currentWindowId: string | undefined
}

let known = { revision: 0, tabsById: new Map<string, BrowserTab>() }

export const workspaceGraphClient = {
  /** With `frontOnly` the tabs of other windows are missing. */
  async getWorkspaceGraph({ frontOnly = false } = {}): Promise<OperationResult<WorkspaceGraphSnapshot>> {
    const result = await runWorkspaceAction('workspace.getWorkspaceGraph', getWorkspaceGraph, () => ({
      workspace: Handle.standing('BrowserWorkspace'),
      since: known.revision,
      frontOnly,
    }))
    if (result.outcome !== 'success') return result
    const { revision, windows, tabs, currentWindowId } = result.value
    const told = new Map(tabs.map((tab) => [tab.id, tab]))
    const tabsById = new Map<string, BrowserTab>()
    for (const id of windows.flatMap(({ tabIds }) => tabIds)) {
      const tab = told.get(id) ?? known.tabsById.get(id)
      if (tab) tabsById.set(id, tab)
    }
    known = { revision, tabsById }
    return { ...result, value: { windows, tabsById, currentWindowId } }
  },
}
