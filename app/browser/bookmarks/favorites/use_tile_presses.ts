import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import { playPreferenceHaptic } from '../../../design/haptics.ts'
import { cancelPress, type HeldMenu } from '../../../design/menus/held_press.ts'
import { openOnHold } from '../../../design/menus/open_on_hold.ts'
import { showGlassContextMenu } from '../../../design/menus/show_glass_context_menu.ts'
import type { BookmarkNode } from '../bookmarks.ts'
import { bookmarkMenuEntries } from '../node_actions.tsx'
import { scrollAtEdges } from './edge_scrolling.ts'
import type { TileDrag } from './tile_drag.ts'
import { iconSize, type Point } from './tile_grid.ts'

const longPressMs = 500
const liftAfter = 18

interface TilePresses {
  readonly box: RefObject<HTMLDivElement | null>
  readonly nodes: readonly BookmarkNode[]
  readonly drag: TileDrag
  readonly onLifted: () => void
}

/** Opens the menu of a tile that is held or clicked, and carries it off. Answers whose menu is open. */
export function useTilePresses({ box, nodes, drag, onLifted }: TilePresses): string | undefined {
  const [menuId, setMenuId] = useState<string>()

  const inGrid = (x: number, y: number): Point => {
    const { left = 0, top = 0 } = box.current?.getBoundingClientRect() ?? {}
    return { x: x - left, y: y - top }
  }
  const nodeOf = (element: EventTarget | null) => {
    const id = (element as Element).closest<HTMLElement>('[data-node]')?.dataset.node
    return nodes.find((node) => node.id === id)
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
  }, [box])
  return menuId
}

function iconRect(inside: Element): DOMRect {
  const tile = inside.closest('[data-node]') as HTMLElement
  const { left, top } = tile.getBoundingClientRect()
  return new DOMRect(left, top, iconSize, iconSize)
}
