import { atom, useAtomValue } from 'jotai'
import {
  type KeyboardEvent,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { useFocusVisible } from 'react-aria/useFocusVisible'
import { store } from '../../../platform/store.ts'
import { onWindowCommand } from '../../pages/window_keys/window_keys.ts'
import { isSceneAtRestProvider, workspaceDestinationProvider } from '../../scene/scene.ts'
import { closingTabsProvider } from '../closing_tabs.ts'
import type { GridGeometry } from '../grid_geometry.ts'
import type { CardGrid } from '../overview_cards.ts'
import { closeCard } from '../overview_commands.ts'
import { keyTarget } from './key_target.ts'

interface CardKeys {
  readonly grid: CardGrid
  readonly tabIds: readonly string[]
  readonly activeTabId: string | undefined
  readonly geometry: GridGeometry
  /** The pager rests on the grid. */
  readonly isSettled: boolean
}

/** One of a grid's cards has the keyboard: keys lead from there to others, and close it. */
export function useCardKeys({ grid, tabIds, activeTabId, geometry, isSettled }: CardKeys) {
  const isShown = useAtomValue(workspaceDestinationProvider) === 'overview'
  const isReady = useAtomValue(isOverviewAtRestProvider) && isSettled
  const { isFocusVisible } = useFocusVisible()
  const [chosen, choose] = useState<{ readonly id: string; readonly among: readonly string[] }>()
  // Whoever comes back begins at the tab that was in front meanwhile.
  if (!isShown && chosen) choose(undefined)
  const chosenId = chosen && nearestOf(tabIds, chosen)
  const focusedId = [chosenId, activeTabId].find((id) => id && tabIds.includes(id)) ?? tabIds[0]
  const chooseCard = useCallback((id: string) => choose({ id, among: grid.tabIds }), [grid])

  const isMovingFocus = useRef(false)
  useLayoutEffect(() => {
    if (!isMovingFocus.current) return
    isMovingFocus.current = false
    grid.takeKeyboard({ isVisible: true })
  })
  const takeLostKeyboard = useEffectEvent(() => {
    const hasKeyboard = document.activeElement?.matches('body, controlledframe') === false
    if (!hasKeyboard) grid.takeKeyboard({ isVisible: isFocusVisible })
  })
  // The keyboard goes on where the page was, or a card that has gone. Before, a menu may still lie over the cards.
  // biome-ignore lint/correctness/useExhaustiveDependencies: with a card the keyboard may have gone
  useEffect(() => {
    if (isReady) takeLostKeyboard()
  }, [isReady, tabIds])

  const focusCard = (tabId: string | undefined) => {
    if (tabId === undefined) return
    isMovingFocus.current = true
    chooseCard(tabId)
    grid.revealAt(tabIds.indexOf(tabId))
  }
  /** With a card that is about to go, the keyboard would fall back to the tab in front, and the next press close that. */
  const stayingCards = () => {
    const closing = store.get(closingTabsProvider)
    const staying = tabIds.filter((id) => id === focusedId || !closing.has(id))
    return { staying, from: staying.indexOf(focusedId ?? '') }
  }
  const closeFocused = () => {
    if (focusedId === undefined) return
    // After a pointer nobody knows which card it would be.
    if (!grid.isKeyboardSeen) {
      focusCard(focusedId)
      grid.takeKeyboard({ isVisible: true })
      return
    }
    const { staying, from } = stayingCards()
    focusCard(staying[from + 1] ?? staying[from - 1])
    void closeCard(focusedId)
  }
  const closeByShortcut = useEffectEvent(closeFocused)
  useEffect(() => {
    if (isShown && isSettled) return onWindowCommand('closeTab', () => closeByShortcut())
  }, [isShown, isSettled])

  const followKey = (event: KeyboardEvent) => {
    const { staying, from } = stayingCards()
    const to = keyTarget(event.key, { from, count: staying.length, columns: geometry.columns })
    const closes = event.key === 'Delete' || event.key === 'Backspace'
    if (to === undefined && !closes) return
    event.preventDefault()
    if (to !== undefined) focusCard(staying[to])
    // Nothing brings tabs back: a key that is held down closes one.
    else if (!event.repeat) closeFocused()
  }
  return { focusedId, chooseCard, followKey, isReady }
}

/** When the chosen card has gone, the one that came to its place, or else the last one. */
function nearestOf(
  tabIds: readonly string[],
  { id, among }: { readonly id: string; readonly among: readonly string[] },
): string | undefined {
  if (tabIds.includes(id)) return id
  const at = among.indexOf(id)
  const stays = (other: string) => tabIds.includes(other)
  return among.slice(at + 1).find(stays) ?? among.slice(0, at).findLast(stays)
}

const isOverviewAtRestProvider = atom(
  (get) => get(workspaceDestinationProvider) === 'overview' && get(isSceneAtRestProvider),
)
