import { useState } from 'react'
import type { Rect } from '../../../design/controls/chip_rects.ts'
import type { GridGeometry } from '../grid_geometry.ts'

interface Moves {
  /** Whether cards move to their new places, in place of standing there at once. */
  readonly moves: boolean
  /** Where a card stood before the others came or went: it may have been out of the document. */
  readonly cameFrom: (tabId: string) => Rect | undefined
}

/** Cards move when their order changes. When the window gets another size, they just have other places. */
export function useMoves(tabIds: readonly string[], geometry: GridGeometry): Moves {
  const [seen, setSeen] = useState({ tabIds, geometry, before: [] as readonly string[], moves: false })
  if (seen.geometry !== geometry) setSeen({ tabIds, geometry, before: [], moves: false })
  else if (seen.tabIds !== tabIds) setSeen({ tabIds, geometry, before: seen.tabIds, moves: true })
  return {
    moves: seen.moves,
    cameFrom(tabId) {
      const index = seen.before.indexOf(tabId)
      return index < 0 ? undefined : geometry.cardAt(index)
    },
  }
}
