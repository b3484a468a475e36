/**
 * The workspace's scene: where pages, cards, bars and the overview stand, and how they move. Whoever wants another
 * thing shown calls one of the commands; pages fly there, and a command that comes in mid-flight turns them round.
 */
import type { CardLook } from '../overview/cards/card_motion.ts'
import { type CommandResult, openNewTabInWindow } from '../workspace/workspace.ts'
import { stage } from './stage.ts'
import { keepKeysFor } from './staged_tab.ts'

export { whenSceneRests } from './page_on_card.ts'
export {
  isSceneAtRestProvider,
  stagedTabIdsProvider,
  type WorkspaceDestination,
  workspaceDestinationProvider,
} from './scene_state.ts'

/** The tab in front goes back into its card. */
export function showOverview(): void {
  stage.showOverview()
}

/** The tab comes to the front, out of its card when the overview is shown. */
export function openTab(tabId: string): Promise<CommandResult<void>> {
  const opening = stage.openTab(tabId)
  keepKeysFor(tabId, opening)
  return opening
}

/** Rises from below the window. */
export function openNewTab(windowId: string, url?: string): Promise<void> {
  return openNewTabInWindow(windowId, url)
}

/** A live page goes wherever the card goes on which it stands. */
export function movePageOnCard(tabId: string, look: CardLook): void {
  stage.moveOnCard(tabId, look)
}
