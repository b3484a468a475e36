import { atom } from 'jotai'
import type { MenuEntry } from './menu_entry.ts'
import { type Box, placeContextMenu } from './menu_placement.ts'
import { OpenGlassMenu } from './open_glass_menu.tsx'

/** For whoever opened the menu. The pointer that did may still be down and choose from it. */
export type GlassContextMenuHandle = Pick<
  OpenGlassMenu,
  'result' | 'progress' | 'movePointer' | 'releasePointer' | 'clearHighlight' | 'close'
>

interface ContextMenu {
  /** What was pressed, in the window. */
  readonly anchor: Box
  /** Where it was pressed: the menu keeps to that side. */
  readonly pressX: number
  readonly entries: readonly MenuEntry[]
  readonly width?: number | undefined
}

export function showGlassContextMenu({
  anchor,
  pressX,
  entries,
  width = 240,
}: ContextMenu): GlassContextMenuHandle {
  const side = pressX > innerWidth / 2 ? 'right' : 'left'
  return new OpenGlassMenu({
    name: 'VexlanGlassContextMenu',
    contentProvider: atom({ sections: [{ id: 'context', entries }], menuWidth: width }),
    anchor: () => anchor,
    place: (...boxes) => placeContextMenu(...boxes, side),
  })
}
