import { atom } from 'jotai'
import { activeTabIdProvider } from '../workspace/workspace.ts'

/** What the workspace shows, or is on its way to: the cards of all tabs, or one tab in front. */
export type WorkspaceDestination = 'overview' | 'fullscreen'

export const chosenDestination = atom<WorkspaceDestination>('fullscreen')

/** Without a tab in front there is only the overview to be seen. */
export const workspaceDestinationProvider = atom(
  (get): WorkspaceDestination =>
    get(activeTabIdProvider) === undefined ? 'overview' : get(chosenDestination),
)

export const isMoving = atom(false)

/** Whether nothing moves: no finger, no flight. */
export const isSceneAtRestProvider = atom((get) => !get(isMoving))

export const stagedTabIds = atom<readonly string[]>([])
/** The tabs that the scene shows, from the bottom to the top: their cards have nothing to show meanwhile. */
export const stagedTabIdsProvider = atom((get) => get(stagedTabIds))

const none: readonly string[] = []
/** Those whose live pages stand on their cards, in place of a picture. */
export const pagesOnCardsProvider = atom((get) => {
  const isOverview = get(workspaceDestinationProvider) === 'overview'
  return isOverview && get(isSceneAtRestProvider) ? get(stagedTabIds) : none
})
