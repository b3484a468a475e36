import { atom } from 'jotai'
import { workspaceGraphProvider } from '../../workspace/workspace.ts'

export const longestGroupName = 48

/** The windows that a person has named. */
export const tabGroupsProvider = atom((get) =>
  get(workspaceGraphProvider).windows.filter(({ type, name }) => type === 'normal' && name?.trim()),
)
