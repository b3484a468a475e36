import { useAtomValue } from 'jotai'
import { type MouseEvent, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { GuardedParts } from '../../../design/guard/GuardedParts.tsx'
import { store } from '../../../platform/store.ts'
import { openTab } from '../../scene/scene.ts'
import type { WorkspaceWindow } from '../../workspace/workspace.ts'
import { closingTabsProvider } from '../closing_tabs.ts'
import { GridGeometry, type Size } from '../grid_geometry.ts'
import { gridOf } from '../overview_cards.ts'
import { closeCard } from '../overview_commands.ts'
import { usePicturesAhead } from '../pictures/use_pictures_ahead.ts'
import { isTabSearch, tabQueryProvider } from '../tab_search.ts'
import { EmptyWindow } from './EmptyWindow.tsx'
import { cardWithCrossAt, noteCross, noteMissedCross, repeatsCross } from './repeated_crosses.ts'
import { cardUnder, SeenCards } from './seen_cards.ts'
import { TabCard } from './TabCard.tsx'
import styles from './TabGrid.module.css'
import { useCardKeys } from './use_card_keys.ts'
import { useMoves } from './use_moves.ts'

interface TabGridProps {
  readonly window: WorkspaceWindow
  readonly size: Size
  /** The pager rests on it. */
  readonly isSettled: boolean
}

/** All tabs of one window. Only those near what is seen are in the document. */
export function TabGrid({ window, size, isSettled }: TabGridProps) {
  const { id: windowId, activeTabId } = window
  const grid = gridOf(windowId)
  const tabIds = useAtomValue(grid.tabIdsProvider)
  const isSearch = isTabSearch(useAtomValue(tabQueryProvider(windowId)))
  const geometry = useMemo(() => new GridGeometry(size), [size])
  const { moves, cameFrom } = useMoves(tabIds, geometry)
  const scroller = useRef<HTMLDivElement>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a search scrolls in an element of its own
  useLayoutEffect(() => grid.attach(scroller.current as HTMLElement), [grid, isSearch])

  const [first, last] = geometry.cardsNear(grid.offset, tabIds.length)
  const [, showMore] = useState('')
  useLayoutEffect(() => {
    grid.keepPlace(geometry)
    showMore(geometry.cardsNear(grid.offset, grid.tabIds.length).join())
  }, [grid, geometry])
  // biome-ignore lint/correctness/useExhaustiveDependencies: results of a search stand elsewhere altogether
  const seenCards = useMemo(() => new SeenCards(), [isSearch])
  useLayoutEffect(
    () => seenCards.show({ geometry, tabIds, offset: grid.restingOffset }, performance.now()),
    [seenCards, grid, geometry, tabIds],
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: only their number counts
  useLayoutEffect(() => grid.closeGap(), [grid, tabIds.length])
  const followScroll = () => {
    grid.onScrolled()
    markScrolling(scroller.current)
    showMore(geometry.cardsNear(grid.offset, tabIds.length).join())
  }

  const { focusedId, chooseCard, followKey, isReady } = useCardKeys({
    grid,
    tabIds,
    activeTabId,
    geometry,
    isSettled,
  })
  const nextTabIds = () => {
    const [from, to] = geometry.cardsNear(grid.offset, tabIds.length, size.height)
    return tabIds.slice(from, to + 1)
  }
  usePicturesAhead(scroller, { isReady, geometry, nextTabIds })

  /** Cards may be on their way under the pointer, and whoever presses there never means one that just passes. */
  const pressWhatWasMeant = (event: MouseEvent) => {
    // A key presses the card that has the keyboard.
    if (!scroller.current || event.detail === 0) return
    const { clientX, clientY, timeStamp } = event
    const repeat = repeatsCross(event)
    const seen = seenCards.at(timeStamp)
    if (!repeat && !seen) return
    event.stopPropagation()
    if (repeat === 'twice') return
    const { left, top } = scroller.current.getBoundingClientRect()
    const place = { x: clientX - left, y: clientY - top }
    const closing = store.get(closingTabsProvider)
    const staying = tabIds.filter((id) => !closing.has(id))
    const seenCard = seen && cardUnder(place, seen)
    const aim =
      seenCard && staying.includes(seenCard.tabId)
        ? seenCard
        : repeat && cardWithCrossAt(place, { geometry, tabIds: staying, offset: grid.restingOffset })
    if (aim?.isCross) {
      noteCross(event)
      chooseCard(aim.tabId)
      void closeCard(aim.tabId)
    } else if (aim) void openTab(aim.tabId)
    else if (repeat) noteMissedCross({ clientX, clientY, timeStamp })
  }

  const shown = tabIds.filter((id, index) => (index >= first && index <= last) || id === focusedId)
  return (
    <div
      key={`${isSearch}`}
      ref={scroller}
      className={styles.grid}
      data-testid={`browser-tab-grid-scroll-${windowId}-${isSearch ? 'search' : 'overview'}`}
      onScroll={followScroll}
    >
      {tabIds.length === 0 && !isSearch && <EmptyWindow type={window.type} />}
      <ul
        className={styles.cards}
        style={{ height: geometry.heightOf(tabIds.length) }}
        data-moves={moves || undefined}
        data-seen={(moves && isReady) || undefined}
        data-testid={isSettled ? 'browser-tab-grid' : `browser-tab-grid-${windowId}`}
        onClickCapture={pressWhatWasMeant}
        onKeyDown={followKey}
      >
        <GuardedParts isSilent>
          {shown.map((id) => (
            <TabCard
              key={id}
              tabId={id}
              place={geometry.cardAt(tabIds.indexOf(id))}
              from={cameFrom(id)}
              isActive={id === activeTabId}
              isFocusable={id === focusedId}
              onFocused={chooseCard}
            />
          ))}
        </GuardedParts>
      </ul>
    </div>
  )
}

const restMs = 120
let restTimer: ReturnType<typeof setTimeout> | undefined

/** What lies over the cards looks simpler while they move. */
function markScrolling(grid: HTMLElement | null): void {
  const pager = grid?.closest('[data-testid="browser-window-overview-pager"]')
  pager?.setAttribute('data-scrolls', '')
  clearTimeout(restTimer)
  restTimer = setTimeout(() => pager?.removeAttribute('data-scrolls'), restMs)
}
