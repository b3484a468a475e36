import { useAtomValue } from 'jotai'
import { CircleAlert } from 'lucide-react'
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { playPreferenceHaptic } from '../../../design/haptics.ts'
import { cancelPress, type HeldMenu } from '../../../design/menus/held_press.ts'
import { openOnHold } from '../../../design/menus/open_on_hold.ts'
import { showGlassContextMenu } from '../../../design/menus/show_glass_context_menu.ts'
import { builtAhead, UnbuiltRows } from '../../../design/motion/components/UnbuiltRows.tsx'
import { easeOutCubic, playAnimation, useMotionStyle } from '../../../design/motion/motion.ts'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { type BookmarkNode, groupBookmarks, moveNode, placeNode } from '../bookmarks.ts'
import { bookmarkMenuEntries } from '../node_actions.tsx'
import { scrollAtEdges } from './edge_scrolling.ts'
import styles from './FavoritesGrid.module.css'
import { FavoriteTile, TileContent } from './FavoriteTile.tsx'
import { TileDrag, type TileDragTarget } from './tile_drag.ts'
import { iconSize, type Point, TileGrid } from './tile_grid.ts'

interface FavoritesGridProps {
  /** In the order shown. */
  readonly nodes: readonly BookmarkNode[]
  readonly rows: number
  /** Where the tiles come from, when this folder was entered. */
  readonly entrance: Point | undefined
  readonly onColumns: (columns: number) => void
  /** With the middle of its icon. */
  readonly onOpened: (node: BookmarkNode, middle: Point) => void
  readonly onLifted: () => void
}

/** A few rows. There may be thousands, of which those out of sight go again. */
const firstTiles = 40
const keptTiles = 300
const longPressMs = 500
const liftAfter = 18

let latest: { readonly grid: TileGrid; readonly windowWidth: number } | undefined

/** The next one is as wide while the window is. */
const latestGrid = () => (latest?.windowWidth === innerWidth ? latest.grid : undefined)

export const latestColumns = () => latestGrid()?.columns ?? 1

/** Tiles that open, have a menu, and can be carried to another place, into a folder or onto each other. */
export function FavoritesGrid(props: FavoritesGridProps) {
  const { nodes: stored, rows, entrance, onColumns, onOpened, onLifted } = props
  const box = useRef<HTMLDivElement>(null)
  const [grid, setGrid] = useState(latestGrid)
  const [menuId, setMenuId] = useState<string>()
  const [built, setBuilt] = useState({ from: 0, to: firstTiles })

  const target = useRef<TileDragTarget>(undefined)
  useLayoutEffect(() => {
    if (grid) target.current = { nodes: stored, grid, place: placeNode, moveInto, group, onFailed }
  })
  const [drag] = useState(() => new TileDrag(() => target.current as TileDragTarget))
  const { dragged, nodes = stored, target: aim, isSettling = false } = useAtomValue(drag.viewProvider)

  useLayoutEffect(() => {
    const element = box.current as HTMLDivElement
    const measure = () => {
      const width = element.offsetWidth
      if (width === 0) return
      const next = new TileGrid(width, Number.parseFloat(getComputedStyle(element).lineHeight))
      // A new width is no movement of the tiles.
      element.dataset.still = ''
      requestAnimationFrame(() => delete element.dataset.still)
      latest = { grid: next, windowWidth: innerWidth }
      setGrid((last) => (last?.width === width && last.tileHeight === next.tileHeight ? last : next))
      onColumns(next.columns)
    }
    // To measure at once holds up a new tab, and still more so its card in the hidden overview.
    if (!latestGrid()) measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [onColumns])

  const isReady = grid !== undefined
  const enter = useEffectEvent(() => {
    if (!grid || !entrance) return
    for (const [place, tile] of [...(box.current?.children ?? [])].slice(0, 12).entries()) {
      const { x, y } = grid.cornerOf(place)
      const way = `${entrance.x - x - iconSize / 2}px ${entrance.y - y - iconSize / 2}px`
      const frames = [
        { opacity: 0, translate: way, scale: 0.45, rotate: '-0.06rad' },
        { opacity: 1, offset: 1 / 3 },
        { opacity: 1, translate: '0 0', scale: 1, rotate: '0rad' },
      ]
      const timing = { durationMs: 220, delayMs: 18 * place, curve: easeOutCubic }
      if (tile.firstElementChild) void playAnimation(tile.firstElementChild, frames, timing)
    }
  })
  useLayoutEffect(() => {
    if (isReady) enter()
  }, [isReady])

  const inGrid = (x: number, y: number): Point => {
    const { left = 0, top = 0 } = box.current?.getBoundingClientRect() ?? {}
    return { x: x - left, y: y - top }
  }
  const nodeOf = (element: EventTarget | null) => {
    const id = (element as Element).closest<HTMLElement>('[data-node]')?.dataset.node
    return stored.find((node) => node.id === id)
  }

  const openMenu = (node: BookmarkNode, pressX: number, anchor: DOMRect) => {
    playPreferenceHaptic()
    const menu = showGlassContextMenu({ anchor, pressX, entries: bookmarkMenuEntries(node) })
    setMenuId(node.id)
    void menu.result.then(() => setMenuId((latest) => (latest === node.id ? undefined : latest)))
    return menu
  }
  const lift = (node: BookmarkNode, press: Point) => {
    if (!drag.start(node.id, press)) return undefined
    onLifted()
    const scrolling = scrollAtEdges(box.current as HTMLElement, (x, y) => drag.move(inGrid(x, y)))
    const end = () => {
      removeEventListener('keydown', giveUp, true)
      scrolling.end()
    }
    const giveUp = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return
      event.preventDefault()
      event.stopPropagation()
      end()
      void drag.cancel()
    }
    addEventListener('keydown', giveUp, true)
    return { ...scrolling, end }
  }
  const hold = useEffectEvent((press: PointerEvent): HeldMenu | undefined => {
    const node = nodeOf(press.target)
    if (!node || drag.view.dragged) return undefined
    const taken = inGrid(press.clientX, press.clientY)
    const menu = openMenu(node, press.clientX, iconRect(press.target as Element))
    let carrying: ReturnType<typeof lift>
    return {
      movePointer(x, y) {
        if (!carrying) {
          menu.close()
          carrying = lift(node, taken)
        }
        carrying?.moveTo(x, y)
        return false
      },
      releasePointer() {
        carrying?.end()
        void drag.drop()
        return false
      },
      clearHighlight() {
        carrying?.end()
        void drag.cancel()
      },
    }
  })
  const click = useEffectEvent((event: PointerEvent) => {
    const node = nodeOf(event.target)
    const isMouse = event.pointerType === 'mouse'
    const anchor = isMouse ? new DOMRect(event.clientX, event.clientY) : iconRect(event.target as Element)
    if (node) openMenu(node, event.clientX, anchor)
  })
  const dragWithMouse = useEffectEvent((down: PointerEvent) => {
    const node = nodeOf(down.target)
    if (!node || down.pointerType !== 'mouse' || down.button !== 0) return
    const taken = inGrid(down.clientX, down.clientY)
    const listening = new AbortController()
    const untilEnd = { capture: true, signal: listening.signal }
    let carrying: ReturnType<typeof lift>
    const move = ({ clientX, clientY }: PointerEvent) => {
      if (!carrying) {
        if (Math.hypot(clientX - down.clientX, clientY - down.clientY) <= liftAfter) return
        carrying = lift(node, taken)
        if (!carrying) return listening.abort()
        cancelPress(down)
        box.current?.setPointerCapture(down.pointerId)
      }
      carrying.moveTo(clientX, clientY)
    }
    const end = ({ type, isTrusted }: PointerEvent) => {
      if (!isTrusted) {
        // The menu has taken the press.
        if (!carrying) listening.abort()
        return
      }
      listening.abort()
      carrying?.end()
      void (type === 'pointerup' ? drag.drop() : drag.cancel())
    }
    addEventListener('pointermove', move, untilEnd)
    addEventListener('pointerup', end, untilEnd)
    addEventListener('pointercancel', end, untilEnd)
  })
  useEffect(() => {
    const element = box.current as HTMLDivElement
    const end = openOnHold(element, {
      holdMs: longPressMs,
      open: (press) => hold(press),
      openByClick: (event) => click(event),
    })
    const press = (down: PointerEvent) => dragWithMouse(down)
    element.addEventListener('pointerdown', press)
    // Tried: while only the grid listens, touches on it can't be kept from scrolling the page.
    const listen = () => {}
    document.addEventListener('touchmove', listen, { passive: false })
    return () => {
      end()
      document.removeEventListener('touchmove', listen)
      element.removeEventListener('pointerdown', press)
    }
  }, [])

  const count = grid ? Math.min(nodes.length, rows * grid.columns) : 0
  const build = () => {
    const { top = 0 } = box.current?.getBoundingClientRect() ?? {}
    if (!grid) return
    const { from, to } = grid.placesBetween(-top - builtAhead, innerHeight - top + builtAhead)
    setBuilt({ from: to > keptTiles ? from : 0, to })
  }
  const unbuilt = { built: `${built.from} ${built.to}`, waitMs: 0, onNear: build }
  return (
    <div ref={box} className={styles.grid} style={{ height: grid?.heightOf(count) }}>
      {grid &&
        nodes
          .slice(built.from, Math.min(count, built.to))
          .map((node, at) => (
            <FavoriteTile
              key={drag.standsFor.get(node.id) ?? node.id}
              node={node}
              {...grid.cornerOf(built.from + at)}
              look={lookOf(node.id, { dragged, aim, isSettling, menuId })}
              onOpened={onOpened}
            />
          ))}
      {grid && built.from > 0 && (
        <div className={styles.rest}>
          <UnbuiltRows {...unbuilt} height={grid.cornerOf(built.from).y} />
        </div>
      )}
      {grid && count > built.to && (
        <div className={styles.rest} style={{ top: grid.cornerOf(built.to).y }}>
          <UnbuiltRows {...unbuilt} height={grid.heightOf(count - built.to)} />
        </div>
      )}
      {dragged && <LiftedTile drag={drag} node={dragged} isMerging={aim !== undefined} />}
    </div>
  )
}

async function moveInto(id: string, folderId: string): Promise<boolean> {
  return (await moveNode(id, folderId)).outcome === 'success'
}

async function group(id: string, targetId: string): Promise<BookmarkNode | undefined> {
  const result = await groupBookmarks(id, targetId, currentTranslations().browser.bookmarks.folder)
  return result.outcome === 'success' ? result.value : undefined
}

function onFailed(): void {
  const { errors, internalPages } = currentTranslations()
  showBrowserToast(CircleAlert, internalPages.saveFailed({ error: errors.common.storage }))
}

export type TileLook = 'plain' | 'ghost' | 'gone' | 'aim' | 'menu'

function lookOf(
  id: string,
  now: {
    readonly dragged: BookmarkNode | undefined
    readonly aim: BookmarkNode | undefined
    readonly isSettling: boolean
    readonly menuId: string | undefined
  },
): TileLook {
  if (id === now.dragged?.id) return now.isSettling && now.aim ? 'gone' : 'ghost'
  if (id === now.aim?.id) return 'aim'
  return id === now.menuId ? 'menu' : 'plain'
}

function iconRect(inside: Element): DOMRect {
  const tile = inside.closest('[data-node]') as HTMLElement
  const { left, top } = tile.getBoundingClientRect()
  return new DOMRect(left, top, iconSize, iconSize)
}

interface LiftedTileProps {
  readonly drag: TileDrag
  readonly node: BookmarkNode
  readonly isMerging: boolean
}

/** Follows the pointer above all others. */
function LiftedTile({ drag, node, isMerging }: LiftedTileProps) {
  const way = useMotionStyle([drag.x, drag.y, drag.scale, drag.opacity], (x, y, scale, opacity) => ({
    translate: `${x}px ${y}px`,
    scale,
    opacity,
  }))
  return (
    <div ref={way} className={styles.lifted} data-merging={isMerging} aria-hidden>
      <TileContent node={node} />
    </div>
  )
}
