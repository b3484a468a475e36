import { ChevronRight } from 'lucide-react'
import { memo, useEffect, useRef, useState } from 'react'
import { PressableRow } from '../../../design/lists/PressableRow.tsx'
import { AnimatedValue, easeOutCubic } from '../../../design/motion/motion.ts'
import styles from './PdfPageList.module.css'

interface PdfPageListProps {
  readonly page: number
  readonly count: number
  readonly onChosen: (page: number) => void
}

const rowHeight = 48
/** Built above and below what is seen. */
const spareRows = 8

/** The page that is read comes into sight by itself. */
export function PdfPageList({ page, count, onChosen }: PdfPageListProps) {
  const list = useRef<HTMLDivElement>(null)
  const [seen, setSeen] = useState({ first: 0, last: 2 * spareRows })
  const look = () => {
    const { scrollTop = 0, clientHeight = 0 } = list.current ?? {}
    const first = Math.floor(scrollTop / rowHeight) - spareRows
    const last = Math.ceil((scrollTop + clientHeight) / rowHeight) + spareRows
    if (first !== seen.first || last !== seen.last) setSeen({ first, last })
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: more pages may make room for more of the way
  useEffect(() => {
    const frame = requestAnimationFrame(() => list.current && bringIntoSight(list.current, page))
    return () => cancelAnimationFrame(frame)
  }, [page, count])
  const from = Math.max(seen.first, 0)
  const rows = Array.from({ length: Math.max(Math.min(seen.last, count) - from, 0) }, (_, row) => from + row)
  return (
    <div ref={list} className={styles.list} data-testid="vexlan-pdf-page-list" onScroll={look}>
      <div style={{ height: count * rowHeight }}>
        {rows.map((row) => (
          <PageRow key={row} row={row} isRead={row === page} onChosen={onChosen} />
        ))}
      </div>
    </div>
  )
}

interface PageRowProps {
  readonly row: number
  readonly isRead: boolean
  readonly onChosen: (page: number) => void
}

/** While somebody scrolls through the document, only those change that are left and reached. */
const PageRow = memo(({ row, isRead, onChosen }: PageRowProps) => (
  <PressableRow
    className={styles.row ?? ''}
    style={{ top: row * rowHeight }}
    aria-current={isRead ? 'page' : undefined}
    data-testid={`vexlan-pdf-sidebar-page-${row}`}
    onTap={() => onChosen(row)}
  >
    <span>{row + 1}</span>
    {isRead && <ChevronRight aria-hidden size={18} />}
  </PressableRow>
))

function bringIntoSight(list: HTMLElement, page: number): void {
  const { scrollTop, clientHeight, scrollHeight } = list
  const target = Math.min(page * rowHeight, scrollHeight - clientHeight)
  if (target >= scrollTop && target + rowHeight <= scrollTop + clientHeight) return
  const position = new AnimatedValue(scrollTop)
  position.subscribe((top) => {
    list.scrollTop = top
  })
  void position.animateTo(target, { durationMs: 180, curve: easeOutCubic })
}
