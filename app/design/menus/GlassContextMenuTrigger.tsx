import { type ComponentProps, useEffect, useEffectEvent, useRef, useState } from 'react'
import { mergeRefs } from 'react-aria/mergeRefs'
import { playPreferenceHaptic } from '../haptics.ts'
import { AnimatedValue, useMotionStyle } from '../motion/motion.ts'
import type { MenuEntry } from './menu_entry.ts'
import { openOnHold } from './open_on_hold.ts'
import { type GlassContextMenuHandle, showGlassContextMenu } from './show_glass_context_menu.ts'

interface GlassContextMenuTriggerProps extends ComponentProps<'div'> {
  /** Without any there is no menu. A function is asked when the menu opens. */
  readonly entries: readonly MenuEntry[] | (() => readonly MenuEntry[])
  readonly menuWidth?: number
}

const longPressMs = 500
/** In pixels: a twentieth of a wide row would push it out of its list. */
const widestGrowth = 20
const closed = new AnimatedValue(0)

/** Gives its content a menu, on a long press, a right click or the keyboard's menu key. */
export function GlassContextMenuTrigger({ entries, menuWidth, ref, ...rest }: GlassContextMenuTriggerProps) {
  const box = useRef<HTMLDivElement>(null)
  const [menu, setMenu] = useState<GlassContextMenuHandle>()
  const growth = useMotionStyle([menu?.progress ?? closed], (progress) => {
    if (progress === 0) return { scale: 'none' }
    const width = box.current?.offsetWidth ?? 0
    return { scale: 1 + progress * Math.min(0.05, widestGrowth / width) }
  })

  const open = (pressX: number, anchor = box.current?.getBoundingClientRect()) => {
    const offered = typeof entries === 'function' ? entries() : entries
    if (!anchor || offered.length === 0) return
    playPreferenceHaptic()
    const opened = showGlassContextMenu({ anchor, pressX, entries: offered, width: menuWidth })
    setMenu(opened)
    void opened.result.then(() => setMenu((latest) => (latest === opened ? undefined : latest)))
    return opened
  }
  const openByPress = useEffectEvent((press: PointerEvent) => open(press.clientX))
  const openByClick = useEffectEvent(({ clientX, clientY, pointerType }: PointerEvent) => {
    // The keyboard means the whole element, a mouse the place where it is.
    open(clientX, pointerType === 'mouse' ? new DOMRect(clientX, clientY) : undefined)
  })
  const hasMenu = typeof entries === 'function' || entries.length > 0
  useEffect(() => {
    if (!hasMenu || !box.current) return
    return openOnHold(box.current, { holdMs: longPressMs, open: openByPress, openByClick })
  }, [hasMenu])

  return <div {...rest} ref={mergeRefs<HTMLDivElement>(box, growth, ref)} />
}
