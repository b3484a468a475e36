import { atom, useAtomValue } from 'jotai'
import { type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { expectKeyboardIn } from '../../../webview/pressed_fields.ts'
import { isSceneAtRestProvider, workspaceDestinationProvider } from '../../scene/scene.ts'
import type { WorkspaceWindow } from '../../workspace/workspace.ts'
import { GridGeometry, type Size } from '../grid_geometry.ts'
import { gridOf } from '../overview_cards.ts'
import { closeCard } from '../overview_commands.ts'
import { usePicturesAhead } from '../pictures/use_pictures_ahead.ts'
import { isTabSearch, tabQueryProvider } from '../tab_search.ts'
import { EmptyWindow } from './EmptyWindow.tsx'
import { keyTarget } from './key_target.ts'
import { TabCard } from './TabCard.tsx'
import styles from './TabGrid.module.css'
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
  const followScroll = () => {
    grid.onScrolled()
    markScrolling(scroller.current)
    showMore(geometry.cardsNear(grid.offset, tabIds.length).join())
  }

  const [chosenId, setChosenId] = useState<string>()
  const focusedId = [chosenId, activeTabId].find((id) => id && tabIds.includes(id)) ?? tabIds[0]
  const isMovingFocus = useRef(false)
  useLayoutEffect(() => {
    if (!isMovingFocus.current) return
    isMovingFocus.current = false
    takeKeyboard(focusableCard(scroller.current))
  })
  // The keyboard goes on where the page was, or a card that has gone. Before, a menu may still lie over the cards.
  const isReady = useAtomValue(isOverviewAtRestProvider) && isSettled
  // biome-ignore lint/correctness/useExhaustiveDependencies: with a card the keyboard may have gone
  useEffect(() => {
    const hasKeyboard = document.activeElement?.matches('body, controlledframe') === false
    if (isReady && !hasKeyboard) takeKeyboard(focusableCard(scroller.current))
  }, [isReady, tabIds])
  const nextTabIds = () => {
    const [from, to] = geometry.cardsNear(grid.offset, tabIds.length, size.height)
    return tabIds.slice(from, to + 1)
  }
  usePicturesAhead(scroller, { isReady, geometry, nextTabIds })
  const focusCard = (index: number) => {
    isMovingFocus.current = true
    setChosenId(tabIds[index])
    grid.revealAt(index)
  }
  const followKey = (event: KeyboardEvent) => {
    const from = tabIds.indexOf(focusedId ?? '')
    const to = keyTarget(event.key, { from, count: tabIds.length, columns: geometry.columns })
    const closes = (event.key === 'Delete' || event.key === 'Backspace') && focusedId !== undefined
    if (to === undefined && !closes) return
    event.preventDefault()
    if (to !== undefined) return focusCard(to)
    if (tabIds.length > 1) focusCard(from + 1 < tabIds.length ? from + 1 : from - 1)
    if (focusedId) void closeCard(focusedId)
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
        data-testid={isSettled ? 'browser-tab-grid' : `browser-tab-grid-${windowId}`}
        onKeyDown={followKey}
      >
        {shown.map((id) => (
          <TabCard
            key={id}
            tabId={id}
            place={geometry.cardAt(tabIds.indexOf(id))}
            from={cameFrom(id)}
            isActive={id === activeTabId}
            isFocusable={id === focusedId}
            onFocused={setChosenId}
          />
        ))}
      </ul>
    </div>
  )
}

const isOverviewAtRestProvider = atom(
  (get) => get(workspaceDestinationProvider) === 'overview' && get(isSceneAtRestProvider),
)

const restMs = 120
let restTimer: ReturnType<typeof setTimeout> | undefined

/** What lies over the cards looks simpler while they move. */
function markScrolling(grid: HTMLElement | null): void {
  const pager = grid?.closest('[data-testid="browser-window-overview-pager"]')
  pager?.setAttribute('data-scrolls', '')
  clearTimeout(restTimer)
  restTimer = setTimeout(() => pager?.removeAttribute('data-scrolls'), restMs)
}

function focusableCard(grid: HTMLElement | null): HTMLElement | null {
  return grid?.querySelector<HTMLElement>('li button[tabindex="0"]') ?? null
}

/** A page on its card may have it, and does not always let go at once. */
function takeKeyboard(card: HTMLElement | null): void {
  expectKeyboardIn(card)
  card?.focus({ preventScroll: true })
}
