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

/** The tabs whose live pages stand on their cards, in place of a picture. */
export const pagesOnCards = atom<ReadonlySet<string>>(new Set<string>())
export const pagesOnCardsProvider = atom((get) => get(pagesOnCards))
