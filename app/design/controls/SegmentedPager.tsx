import {
  type ComponentProps,
  type ReactNode,
  startTransition,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import type { PagePosition } from './page_position.ts'
import { PageScroller, type PageTransition, pageTransition } from './page_scroller.ts'
import styles from './SegmentedPager.module.css'

interface SegmentedPagerProps extends Omit<ComponentProps<'div'>, 'children'> {
  readonly selectedIndex: number
  readonly pages: readonly { readonly key: string; readonly content: ReactNode }[]
  /** Hears which page a swipe has reached, and when the one asked for by `selectedIndex` is there. */
  readonly onChanged?: (index: number) => void
  /** Follows the pages, also between two of them. */
  readonly position?: PagePosition
  readonly transition?: PageTransition
}

/** Pages side by side, for a finger, a touchpad or the segments above them. It is as high as its container. */
export function SegmentedPager({
  selectedIndex,
  pages,
  onChanged,
  position,
  transition = pageTransition,
  className = '',
  ...rest
}: SegmentedPagerProps) {
  const row = useRef<HTMLDivElement>(null)
  const scroller = useRef<PageScroller>(undefined)
  const current = useRef(selectedIndex)
  /** A page on its way: those before it are only passed. */
  const target = useRef<number>(undefined)
  const [shownIndex, setShownIndex] = useState(selectedIndex)
  const buildsAll = useAfterFirstPaint()

  const report = useEffectEvent(() => {
    const pager = scroller.current as PageScroller
    position?.set(pager.page)
    const nearest = Math.round(pager.page)
    const isExpected = target.current === undefined ? nearest !== current.current : nearest === target.current
    if (!isExpected) return
    target.current = undefined
    current.current = nearest
    setShownIndex(nearest)
    onChanged?.(nearest)
  })

  useLayoutEffect(() => {
    const element = row.current as HTMLDivElement
    const pager = new PageScroller(element, () => {
      target.current = undefined
    })
    let width = element.clientWidth
    const resizing = new ResizeObserver(() => {
      width = element.clientWidth
      pager.stayAt(current.current)
    })
    scroller.current = pager
    resizing.observe(element)
    // Right after a change of size the old distance would stand for another page.
    const onScroll = () => {
      if (element.clientWidth === width) report()
    }
    element.addEventListener('scroll', onScroll)
    return () => {
      element.removeEventListener('scroll', onScroll)
      resizing.disconnect()
      pager.dispose()
    }
  }, [])
  useLayoutEffect(() => {
    if (!position) return
    position.pager = scroller.current
    return () => {
      position.pager = undefined
    }
  }, [position])
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another selection moves the pages
  useLayoutEffect(() => {
    if (selectedIndex === current.current) return
    current.current = selectedIndex
    target.current = selectedIndex
    void scroller.current?.showPage(selectedIndex, transition)
  }, [selectedIndex])

  return (
    <div {...rest} ref={row} className={`${styles.pager} ${className}`}>
      {pages.map(({ key, content }, at) => (
        <div key={key} className={styles.page} inert={at !== shownIndex} data-testid={key}>
          {(buildsAll || at === selectedIndex) && content}
        </div>
      ))}
    </div>
  )
}

/** The page in sight comes first, the others while nobody waits for them. */
function useAfterFirstPaint(): boolean {
  const [isPast, setIsPast] = useState(false)
  useEffect(() => startTransition(() => setIsPast(true)), [])
  return isPast
}
