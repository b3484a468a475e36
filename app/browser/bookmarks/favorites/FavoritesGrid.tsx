import { useAtomValue } from 'jotai'
import { CircleAlert } from 'lucide-react'
import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { builtAhead, UnbuiltRows } from '../../../design/motion/components/UnbuiltRows.tsx'
import { easeOutCubic, playAnimation, useMotionStyle } from '../../../design/motion/motion.ts'
import { showBrowserToast } from '../../../design/overlays/toasts.ts'
import { currentTranslations } from '../../../l10n/l10n.ts'
import { type BookmarkNode, groupBookmarks, moveNode, placeNode } from '../bookmarks.ts'
import styles from './FavoritesGrid.module.css'
import { FavoriteTile, TileContent } from './FavoriteTile.tsx'
import { TileDrag, type TileDragTarget } from './tile_drag.ts'
import { iconSize, type Point } from './tile_grid.ts'
import { useMeasuredGrid } from './use_measured_grid.ts'
import { useTilePresses } from './use_tile_presses.ts'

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

/** Tiles that open, have a menu, and can be carried to another place, into a folder or onto each other. */
export function FavoritesGrid(props: FavoritesGridProps) {
  const { nodes: stored, rows, entrance, onColumns, onOpened, onLifted } = props
  const box = useRef<HTMLDivElement>(null)
  const grid = useMeasuredGrid(box, onColumns)
  const [built, setBuilt] = useState({ from: 0, to: firstTiles })

  const target = useRef<TileDragTarget>(undefined)
  useLayoutEffect(() => {
    if (grid) target.current = { nodes: stored, grid, place: placeNode, moveInto, group, onFailed }
  })
  const [drag] = useState(() => new TileDrag(() => target.current as TileDragTarget))
  const { dragged, nodes = stored, target: aim, isSettling = false } = useAtomValue(drag.viewProvider)
  const menuId = useTilePresses({ box, nodes: stored, drag, onLifted })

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
