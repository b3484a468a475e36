import type { WorkspaceWindow } from '../../workspace/workspace.ts'

/** Windows with a name, and the one in which assistants work. */
export function isTabGroup({ name, type, settings }: WorkspaceWindow): boolean {
  return !settings.incognito && (type === 'agent' || !!name?.trim())
}

/** The windows that stand beside a page: those without a name, and the tab groups. Private ones only among themselves. */
export function windowsOfSideBar(windows: readonly WorkspaceWindow[], isPrivate: boolean) {
  const alike = windows.filter(({ settings }) => settings.incognito === isPrivate)
  return { unnamed: alike.filter((window) => !isTabGroup(window)), groups: alike.filter(isTabGroup) }
}
