/**
 * The workspace: windows with their tabs. Screens read its providers; whoever wants something changed calls one of
 * its commands, be it a screen, a shortcut, an extension or the agent. Commands never throw: their answer says how it
 * went. What one tab shows and does is the tab's own (`tabs/browser_tab.ts`).
 */
import './page_windows.ts'

export type { CommandResult } from './command_result.ts'
export { leaveEmptyTab } from './empty_tabs.ts'
export type { WorkspaceLaunch } from './launch_preparation.ts'
export * from './screen_commands.ts'
export * from './tab_commands.ts'
export { holdsChanges, mayClose, tabsKept } from './unsaved_pages.ts'
export * from './window_commands.ts'
export {
  currentWindow,
  type WorkspaceGraph,
  type WorkspaceWindow,
  windowById,
  windowOfTab,
} from './workspace_graph.ts'
export {
  activeTabIdProvider,
  activeTabProvider,
  activeWindowProvider,
  browserWindowProvider,
  isAddressAwaitedProvider,
  restoreWorkspace,
  workspaceGraphProvider,
  workspaceLaunchProvider,
} from './workspace_state.ts'
