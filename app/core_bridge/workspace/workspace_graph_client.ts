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

export const workspaceGraphClient = {
  async getWorkspaceGraph(): Promise<OperationResult<WorkspaceGraphSnapshot>> {
    const result = await runWorkspaceAction('workspace.getWorkspaceGraph', getWorkspaceGraph, () => ({
      workspace: Handle.standing('BrowserWorkspace'),
    }))
    if (result.outcome !== 'success') return result
    const { windows, tabs, currentWindowId } = result.value
    const tabsById = new Map(tabs.map((tab) => [tab.id, tab]))
    return { ...result, value: { windows, tabsById, currentWindowId } }
  },
}
