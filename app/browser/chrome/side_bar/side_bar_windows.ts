import type { WorkspaceWindow } from '../../workspace/workspace.ts'

/** The windows that stand beside a page: those without a name, and the tab groups. Private ones only among themselves. */
export function windowsOfSideBar(windows: readonly WorkspaceWindow[], isPrivate: boolean) {
  const alike = windows.filter(({ settings }) => settings.incognito === isPrivate)
  const isNamed = ({ name }: WorkspaceWindow) => !isPrivate && !!name?.trim()
  return { unnamed: alike.filter((window) => !isNamed(window)), groups: alike.filter(isNamed) }
}
