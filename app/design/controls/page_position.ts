import { useState } from 'react'
import { AnimatedValue } from '../motion/motion.ts'
import type { PageScroller } from './page_scroller.ts'

/**
 * Where a pager is, in pages from the first. The screen gives the same one to its `SegmentedPager` and to the bar above
 * or below it: the bar's mark then travels with the pages, and a drag on the bar moves them.
 */
export class PagePosition extends AnimatedValue {
  /** While the pager is on the screen. */
  pager: PageScroller | undefined
}

export function usePagePosition(firstPage = 0): PagePosition {
  const [position] = useState(() => new PagePosition(firstPage))
  return position
}
