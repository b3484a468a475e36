/**
 * Where the tabs' cards stand in the overview: pages fly from there and back. It answers also while the overview is not
 * shown, and for cards that are not in the document because nobody would see them.
 */
import type { Rect } from '../../design/controls/chip_rects.ts'
import { store } from '../../platform/store.ts'
import { workspaceGraphProvider } from '../workspace/workspace.ts'
import { windowOfTab } from '../workspace/workspace_graph.ts'
import { GridGeometry } from './grid_geometry.ts'

/** The shape of a card's picture. */
export const cardFrame = { radius: 15, shadowBlur: 16, shadowOffset: 8, shadowOpacity: 0.08 } as const

/** How far each window's grid is scrolled. */
const offsets = new Map<string, number>()
const listeners = new Set<() => void>()

/** Where the picture of the tab's card stands in the window now, in pixels. None for a tab that has closed. */
export function placeOfCard(tabId: string): Rect | undefined {
  const window = windowOfTab(store.get(workspaceGraphProvider), tabId)
  if (!window) return undefined
  const picture = currentGeometry().pictureAt(window.tabIds.indexOf(tabId))
  return { ...picture, top: picture.top - (offsets.get(window.id) ?? 0) }
}

/** Scrolls the tab's card into view, without movement: `placeOfCard` answers its new place at once. */
export function revealCard(tabId: string): void {
  const window = windowOfTab(store.get(workspaceGraphProvider), tabId)
  if (!window) return
  const { id, tabIds } = window
  const offset = offsets.get(id) ?? 0
  const wanted = currentGeometry().offsetShowing(tabIds.indexOf(tabId), tabIds.length, offset)
  if (wanted === offset) return
  offsets.set(id, wanted)
  tellCardsMoved()
}

/** Calls back whenever cards may stand elsewhere: a grid scrolls, the window has another size, cards come and go. */
export function onCardsMoved(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

function tellCardsMoved(): void {
  for (const listener of [...listeners]) listener()
}

/** The overview fills the window. */
function currentGeometry(): GridGeometry {
  return new GridGeometry({ width: innerWidth, height: innerHeight })
}
