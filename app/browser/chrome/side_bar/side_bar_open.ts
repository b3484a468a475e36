import { atom } from 'jotai'
import { workspaceGraphProvider } from '../../workspace/workspace.ts'
import { windowsOfSideBar } from './side_bar_windows.ts'

const wish = atom<boolean>()

/**
 * Beside the page of a wide window. Without a wish of the person it is there as soon as a second window has tabs, which
 * would seem lost: nothing else shows them beside the first.
 */
export const isSideBarOpenProvider = atom(
  (get) => {
    const { unnamed } = windowsOfSideBar(get(workspaceGraphProvider).windows, false)
    return get(wish) ?? unnamed.filter(({ tabIds }) => tabIds.length > 0).length > 1
  },
  (_, set, isOpen: boolean) => set(wish, isOpen),
)
