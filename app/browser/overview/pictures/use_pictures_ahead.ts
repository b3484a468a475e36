import { type RefObject, useEffect, useEffectEvent } from 'react'
import { findTab } from '../../tabs/open_tabs.ts'
import type { GridGeometry } from '../grid_geometry.ts'
import { cardPictures } from './card_pictures.ts'

interface PicturesAhead {
  /** Whether somebody looks at the cards, and nothing else moves. */
  readonly isReady: boolean
  readonly geometry: GridGeometry
  /** The tabs whose cards come into sight next. */
  readonly nextTabIds: () => readonly string[]
}

/** Makes the pictures of cards before they are scrolled into sight, whenever the grid stands still. */
export function usePicturesAhead(
  scroller: RefObject<HTMLElement | null>,
  { isReady, geometry, nextTabIds }: PicturesAhead,
): void {
  const prepare = useEffectEvent(() => {
    const { width, height } = geometry.pictureAt(0)
    // Those that are prepared last come first.
    for (const tabId of [...nextTabIds()].reverse()) {
      const pictureId = findTab(tabId)?.state.picture?.id
      if (pictureId !== undefined) void cardPictures.prepare({ tabId, pictureId, width, height })
    }
  })
  useEffect(() => {
    const grid = scroller.current
    if (!isReady || !grid) return
    const stop = () => prepare()
    stop()
    grid.addEventListener('scrollend', stop)
    return () => grid.removeEventListener('scrollend', stop)
  }, [isReady, scroller])
}
