import { clamp } from '../motion/interpolate.ts'

export interface Size {
  readonly width: number
  readonly height: number
}

export interface Box {
  readonly left: number
  readonly top: number
  readonly right: number
  readonly bottom: number
}

interface Corner {
  readonly left: number
  readonly top: number
}

/** Both boxes are in the coordinates of the window. */
export type PlaceMenu = (anchor: Box, panel: Size, bounds: Box) => Corner

/** A point of a box; a menu hangs with one of its own on one of its button's. */
export type GlassMenuAlignment =
  | 'topLeft'
  | 'topCenter'
  | 'topRight'
  | 'centerLeft'
  | 'center'
  | 'centerRight'
  | 'bottomLeft'
  | 'bottomCenter'
  | 'bottomRight'

export interface MenuAnchors {
  /** Without it the menu covers its button. */
  readonly buttonAnchor?: GlassMenuAlignment | undefined
  /** Without it the menu opens below a bottom anchor and above a top one. */
  readonly menuAnchor?: GlassMenuAlignment | undefined
  readonly menuOffset?: { readonly x?: number; readonly y?: number } | undefined
}

const gap = 8

/** Below what was pressed or above it, else beside it, else wherever there is most room. */
export function placeContextMenu(
  anchor: Box,
  panel: Size,
  bounds: Box,
  side: 'left' | 'right' = 'left',
): Corner {
  const { width, height } = panel
  const lastLeft = Math.max(bounds.left, bounds.right - width)
  const lastTop = Math.max(bounds.top, bounds.bottom - height)
  const left = clamp(side === 'right' ? anchor.right - width : anchor.left, bounds.left, lastLeft)
  const roomBelow = bounds.bottom - anchor.bottom
  const roomAbove = anchor.top - bounds.top
  const below = anchor.bottom + gap
  const above = anchor.top - gap - height

  if (roomBelow >= height + gap) return { left, top: below }
  if (roomAbove >= height + gap) return { left, top: above }
  const top = clamp(anchor.top, bounds.top, lastTop)
  if (bounds.right - anchor.right >= width + gap) return { left: anchor.right + gap, top }
  if (anchor.left - bounds.left >= width + gap) return { left: anchor.left - gap - width, top }
  return { left, top: clamp(roomAbove >= roomBelow ? above : below, bounds.top, lastTop) }
}

/** Where its anchors put it, and from there as far as it takes to be seen whole. */
export function placeButtonMenu(button: Box, panel: Size, bounds: Box, anchors: MenuAnchors): Corner {
  const { buttonAnchor, menuAnchor = buttonAnchor && mirrored(buttonAnchor), menuOffset } = anchors
  const wished =
    buttonAnchor && menuAnchor
      ? hang(button, panel, buttonAnchor, menuAnchor)
      : coverButton(button, panel, bounds)
  const left = wished.left + (menuOffset?.x ?? 0)
  const top = wished.top + (menuOffset?.y ?? 0)
  return {
    left: clamp(left, bounds.left, Math.max(bounds.left, bounds.right - panel.width)),
    top: clamp(top, bounds.top, Math.max(bounds.top, bounds.bottom - panel.height)),
  }
}

function hang(
  button: Box,
  panel: Size,
  buttonAnchor: GlassMenuAlignment,
  menuAnchor: GlassMenuAlignment,
): Corner {
  const onButton = partsOf(buttonAnchor)
  const onMenu = partsOf(menuAnchor)
  return {
    left: button.left + onButton.x * (button.right - button.left) - onMenu.x * panel.width,
    top: button.top + onButton.y * (button.bottom - button.top) - onMenu.y * panel.height,
  }
}

function coverButton(button: Box, panel: Size, bounds: Box): Corner {
  const opensUpwards = panel.height > bounds.bottom - button.bottom && panel.height < button.top
  const isOnTheRight = button.left + button.right > bounds.left + bounds.right
  return {
    left: isOnTheRight ? button.right - panel.width : button.left,
    top: opensUpwards ? button.bottom - panel.height : button.top,
  }
}

function mirrored(anchor: GlassMenuAlignment): GlassMenuAlignment {
  if (anchor.startsWith('top')) return anchor.replace('top', 'bottom') as GlassMenuAlignment
  if (anchor.startsWith('bottom')) return anchor.replace('bottom', 'top') as GlassMenuAlignment
  return 'bottomLeft'
}

/** How far along the width and the height the point lies. */
function partsOf(anchor: GlassMenuAlignment): { x: number; y: number } {
  return {
    x: anchor.endsWith('Left') ? 0 : anchor.endsWith('Right') ? 1 : 0.5,
    y: anchor.startsWith('top') ? 0 : anchor.startsWith('bottom') ? 1 : 0.5,
  }
}
