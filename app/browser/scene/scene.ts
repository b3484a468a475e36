/**
 * The workspace's scene: where pages, cards, bars and the overview stand, and how they move. Whoever wants another
 * thing shown calls one of the commands; pages fly there, and a command that comes in mid-flight turns them round.
 */
import { store } from '../../platform/store.ts'
import { activateTab, openNewTabInWindow } from '../workspace/workspace.ts'
import { chosenDestination, isSceneAtRestProvider, pagesOnCards } from './scene_state.ts'

export {
  isSceneAtRestProvider,
  pagesOnCardsProvider,
  type WorkspaceDestination,
  workspaceDestinationProvider,
} from './scene_state.ts'

/** The tab in front goes back into its card. */
export function showOverview(): void {
  store.set(chosenDestination, 'overview')
}

/** The tab comes to the front, out of its card when that is in sight. */
export async function openTab(tabId: string): Promise<void> {
  store.set(chosenDestination, 'fullscreen')
  await activateTab(tabId)
}

/** Rises from below the window. */
export async function openNewTab(windowId: string, url?: string): Promise<void> {
  store.set(chosenDestination, 'fullscreen')
  await openNewTabInWindow(windowId, url)
}

/** The card has its picture and no longer needs the live page on it. */
export function releasePageOnCard(tabId: string): void {
  const shown = new Set(store.get(pagesOnCards))
  if (shown.delete(tabId)) store.set(pagesOnCards, shown)
}

const restFrames = 3
const restMs = 100

/**
 * For heavy work, such as pictures: ends when nothing has moved for three frames and 100 ms. Whoever goes on longer asks
 * again before each piece.
 */
export function whenSceneRests(): Promise<void> {
  return new Promise((resolve) => {
    let frames = 0
    let sinceMs = performance.now()
    const count = () => {
      const nowMs = performance.now()
      if (!store.get(isSceneAtRestProvider)) {
        frames = 0
        sinceMs = nowMs
      } else if (++frames >= restFrames && nowMs - sinceMs >= restMs) {
        resolve()
        return
      }
      requestAnimationFrame(count)
    }
    requestAnimationFrame(count)
  })
}
