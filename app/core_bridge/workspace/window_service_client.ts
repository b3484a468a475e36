import { Handle } from '../../../protocol/wire/wire.ts'
import * as calls from '../../../protocol/workspace/operations.ts'
import * as recordCalls from '../../../protocol/workspace/record_operations.ts'
import { requireNonBlank } from '../../platform/misuse.ts'
import { runWorkspaceAction, trimToNone } from './workspace_action.ts'

const workspace = Handle.standing('BrowserWorkspace')

const windowOf = (windowId: string) => calls.windowHandle(requireNonBlank(windowId, 'windowId'))

/** The windows as the core keeps them. */
export const windowServiceClient = {
  /** In front of the others. */
  createWindow: () =>
    runWorkspaceAction('window.createWindow', recordCalls.createWindow, () => ({ workspace })),

  createUnselectedWindow: (name?: string) =>
    runWorkspaceAction('window.createUnselectedWindow', recordCalls.createUnselectedWindow, () => ({
      workspace,
      name: trimToNone(name),
    })),

  getOrCreatePrivateWindow: () =>
    runWorkspaceAction('window.getOrCreatePrivateWindow', recordCalls.getOrCreatePrivateWindow, () => ({
      workspace,
    })),

  getAllWindows: () =>
    runWorkspaceAction('window.getAllWindows', recordCalls.getAllWindows, () => ({ workspace })),

  focusWindow: (windowId: string) =>
    runWorkspaceAction('window.focusWindow', calls.focusWindow, () => ({ window: windowOf(windowId) })),

  closeWindow: (windowId: string) =>
    runWorkspaceAction('window.closeWindow', calls.closeWindow, () => ({ window: windowOf(windowId) })),

  /** Those without tabs and without a name; with an id, only that one. One window always stays. */
  removeEmptyWindows: (windowId?: string) =>
    runWorkspaceAction('window.removeEmptyWindows', recordCalls.removeEmptyWindows, () => ({ windowId })),

  closeAllTabs: (windowId: string) =>
    runWorkspaceAction('window.closeAllTabs', calls.closeAllWindowTabs, () => ({
      window: windowOf(windowId),
    })),

  renameWindow: (windowId: string, name: string) =>
    runWorkspaceAction('window.renameWindow', calls.renameWindow, () => ({
      window: windowOf(windowId),
      name: requireNonBlank(name, 'name'),
    })),
}
