import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { reducesMotion } from '../../../design/motion/motion.ts'
import type { ReaderLayout } from './lay_out_article.ts'
import { PageTurner } from './page_turner.ts'
import { ReaderPageSheet } from './ReaderPageSheet.tsx'
import type { ReaderSession } from './reader_session.ts'
import styles from './TurnedPages.module.css'
import { followPageDrag } from './turn_gesture.ts'

interface TurnedPagesProps {
  readonly session: ReaderSession
  readonly layout: ReaderLayout
  readonly page: number
  readonly query: string
  readonly isSelecting: boolean
}

/** The article as a book: one leaf turns after the other, by a finger, a press at the edge, a wheel or a key. */
export function TurnedPages({ session, layout, page, query, isSelecting }: TurnedPagesProps) {
  const { pagesPerSpread, width, look } = layout.format
  const pageWidth = width + 2 * look.margin
  const { isRightToLeft } = session
  const spread = Math.floor(page / pagesPerSpread)
  const lastSpread = Math.floor((layout.pages.length - 1) / pagesPerSpread)
  /** One that is further away has to be there before the leaf turns to it. */
  const [target, setTarget] = useState(spread)
  const book = useRef<HTMLDivElement>(null)
  const [turner] = useState(
    () => new PageTurner((at) => session.moveTo(at * spreadsOf(session).pagesPerSpread)),
  )

  useLayoutEffect(() => turner.show(spread, { pageWidth, pagesPerSpread, isRightToLeft }))

  useEffect(() => {
    const turnTo = (wanted: number) => {
      const { current, last } = spreadsOf(session)
      const next = Math.min(Math.max(wanted, 0), last)
      if (next === current) return
      flushSync(() => setTarget(next))
      turner.begin(next)
      if (reducesMotion()) turner.finish()
      else void turner.release(true)
    }
    // Of several presses in a row, each counts from where the one before it leads.
    const finish = () => flushSync(() => turner.finish())
    session.pager = {
      goTo(wanted) {
        finish()
        turnTo(Math.floor(wanted / spreadsOf(session).pagesPerSpread))
      },
      step(by) {
        finish()
        turnTo(spreadsOf(session).current + by)
      },
      finishTurn: () => turner.finish(),
    }
    return () => {
      session.pager = undefined
    }
  }, [session, turner])
  useEffect(() => {
    if (isSelecting) return
    return followPageDrag(book.current as HTMLElement, {
      turner,
      isRightToLeft,
      neighbour(by) {
        const { current, last } = spreadsOf(session)
        return current + by >= 0 && current + by <= last ? current + by : undefined
      },
      turnBy: (by) => session.pager?.step(by),
    })
  }, [session, turner, isRightToLeft, isSelecting])

  const spreads = new Set([spread - 1, spread, spread + 1, target])
  const pages = [...spreads]
    .filter((shown) => shown >= 0 && shown <= lastSpread)
    .sort((one, other) => one - other)
    .flatMap((shown) => Array.from({ length: pagesPerSpread }, (_, side) => shown * pagesPerSpread + side))
  const sheet = { session, layout, query }
  const spineOf = (shown: number) =>
    pagesPerSpread === 1 ? undefined : (shown % 2 === 0) === isRightToLeft ? 'left' : 'right'
  return (
    <div ref={book} className={styles.book} dir={isRightToLeft ? 'rtl' : 'ltr'} data-testid="reader-pages">
      {pages.map((shown) => (
        <div
          key={shown}
          ref={(leaf) => turner.attach(shown, leaf as HTMLElement)}
          className={styles.leaf}
          style={{ width: pageWidth }}
          data-spine={spineOf(shown)}
        >
          <div className={styles.paper}>
            <ReaderPageSheet {...sheet} page={shown} />
            <div className={styles.curl} />
          </div>
        </div>
      ))}
      {pagesPerSpread === 1 && (
        <div
          ref={(back) => {
            turner.back = back
          }}
          aria-hidden
          className={styles.leaf}
          style={{ width: pageWidth }}
        >
          <div className={`${styles.paper} ${styles.back}`}>
            <div className={styles.curl} />
          </div>
        </div>
      )}
      <div
        ref={(shadow) => {
          turner.shadow = shadow
        }}
        aria-hidden
        className={styles.shadow}
      />
    </div>
  )
}

/** As they are now, whatever has been rendered. */
function spreadsOf({ state: { layout, page } }: ReaderSession) {
  const pagesPerSpread = layout?.format.pagesPerSpread ?? 1
  const last = Math.max(Math.ceil((layout?.pages.length ?? 0) / pagesPerSpread) - 1, 0)
  return { pagesPerSpread, current: Math.floor(page / pagesPerSpread), last }
}

const stepOfKey: Readonly<Record<string, number>> = {
  ArrowRight: 1,
  ArrowLeft: -1,
  ArrowDown: 1,
  ArrowUp: -1,
  PageDown: 1,
  PageUp: -1,
  ' ': 1,
}

/** Answers whether the key has turned a page. */
export function turnByKey({ key, shiftKey }: KeyboardEvent, session: ReaderSession): boolean {
  const { layout } = session.state
  const { pager } = session
  // With Shift, all others mark words: the engine takes more of them, or fewer.
  if (!pager || !layout || (shiftKey && key !== ' ')) return false
  if (key === 'Home') pager.goTo(0)
  else if (key === 'End') session.goToEnd()
  else if (pager.scrollLines && (key === 'ArrowDown' || key === 'ArrowUp'))
    pager.scrollLines(key === 'ArrowDown' ? 1 : -1)
  else {
    const step = stepOfKey[key]
    if (step === undefined) return false
    const isMirrored = (key === 'ArrowLeft' || key === 'ArrowRight') && session.isRightToLeft
    pager.step(isMirrored || (key === ' ' && shiftKey) ? -step : step)
  }
  return true
}
