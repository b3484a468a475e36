import { useEffect, useLayoutEffect, useRef } from 'react'
import { AnimatedValue, easeOutCubic } from '../../../design/motion/motion.ts'
import { footerHeight, needsOtherPages, type PageFormat, type ReaderLayout } from './lay_out_article.ts'
import { ReaderPageSheet } from './ReaderPageSheet.tsx'
import type { ReaderDocument } from './reader_document.ts'
import type { ReaderSession } from './reader_session.ts'
import styles from './ScrolledPages.module.css'
import { heightAbove, offsetAt } from './scroll_place.ts'

const jumpMs = 250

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
  const cutFor = useRef<{ readonly article: ReaderDocument; readonly format: PageFormat }>(undefined)
  useLayoutEffect(() => {
    const { article } = session
    if (cutFor.current?.article === article && !needsOtherPages(cutFor.current.format, format)) return
    cutFor.current = { article, format }
    column.current?.scrollTo({ top: heightAbove(layout, session.offset), behavior: 'instant' })
  })
  const lineHeight = format.look.fontSize * format.textScale * format.look.lineHeight
  useEffect(() => {
    const pages = column.current as HTMLElement
    const place = new AnimatedValue(pages.scrollTop)
    const release = place.subscribe((top) => pages.scrollTo({ top, behavior: 'instant' }))
    let target = 0
    const scrollTo = (top: number) => {
      target = Math.min(Math.max(top, 0), pages.scrollHeight - pages.clientHeight)
      if (!place.isAnimating) place.set(pages.scrollTop)
      void place.animateTo(target, { durationMs: jumpMs, curve: easeOutCubic })
    }
    // Who scrolls on by hand goes where the hand leads.
    const ending = new AbortController()
    const options = { passive: true, signal: ending.signal }
    for (const type of ['wheel', 'pointerdown']) pages.addEventListener(type, () => place.stop(), options)
    const goTo = (wanted: number) => scrollTo(wanted * pageHeight)
    session.pager = {
      goTo,
      step: (by) => goTo(session.state.page + by),
      scrollLines: (by) => scrollTo((place.isAnimating ? target : pages.scrollTop) + by * lineHeight),
    }
    return () => {
      session.pager = undefined
      ending.abort()
      place.stop()
      release()
    }
  }, [session, pageHeight, lineHeight])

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
