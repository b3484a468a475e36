import { useEffect, useLayoutEffect, useRef } from 'react'
import { reducesMotion } from '../../../design/motion/motion.ts'
import { footerHeight, needsOtherPages, type PageFormat, type ReaderLayout } from './lay_out_article.ts'
import { ReaderPageSheet } from './ReaderPageSheet.tsx'
import type { ReaderSession } from './reader_session.ts'
import styles from './ScrolledPages.module.css'
import { heightAbove, offsetAt } from './scroll_place.ts'

interface ScrolledPagesProps {
  readonly session: ReaderSession
  readonly layout: ReaderLayout
  readonly page: number
  readonly query: string
}

/** One page below the other. Only those near the one in sight are in the document. */
export function ScrolledPages({ session, layout, page, query }: ScrolledPagesProps) {
  const { format, pages } = layout
  const pageHeight = format.height + footerHeight
  const column = useRef<HTMLDivElement>(null)

  // The same words stay in sight when the pages are cut anew.
  const cutFor = useRef<PageFormat>(undefined)
  useLayoutEffect(() => {
    if (!needsOtherPages(cutFor.current, format)) return
    cutFor.current = format
    column.current?.scrollTo({ top: heightAbove(layout, session.offset), behavior: 'instant' })
  })
  useEffect(() => {
    const goTo = (wanted: number) => {
      const behavior = reducesMotion() ? 'instant' : 'smooth'
      column.current?.scrollTo({ top: wanted * pageHeight, behavior })
    }
    session.pager = { goTo, step: (by) => goTo(session.state.page + by) }
    return () => {
      session.pager = undefined
    }
  }, [session, pageHeight])

  const follow = () => {
    const top = column.current?.scrollTop ?? 0
    const now = Math.min(Math.max(Math.floor(top / pageHeight), 0), pages.length - 1)
    session.moveTo(now, offsetAt(layout, top))
  }
  const near = [-1, 0, 1, 2].map((by) => page + by).filter((at) => at >= 0 && at < pages.length)
  return (
    <div ref={column} className={styles.column} data-testid="reader-pages" onScroll={follow}>
      <div className={styles.pages} style={{ height: pages.length * pageHeight }}>
        {near.map((at) => (
          <div key={at} className={styles.page} style={{ top: at * pageHeight, height: pageHeight }}>
            <ReaderPageSheet {...{ session, layout, query }} page={at} />
          </div>
        ))}
      </div>
    </div>
  )
}
