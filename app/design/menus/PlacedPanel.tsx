import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { mergeRefs } from 'react-aria/mergeRefs'
import { clamp } from '../motion/interpolate.ts'
import { type Animated, useMotionStyle } from '../motion/motion.ts'
import type { Box, PlaceMenu } from './menu_placement.ts'
import styles from './PlacedPanel.module.css'

interface PlacedPanelProps {
  /** What the panel grows from. Without it the panel stays where it is. */
  readonly anchor: (panel: HTMLElement) => Box | undefined
  readonly place: PlaceMenu
  /** It is seen as much as the least of them. */
  readonly shown: readonly Animated[]
  readonly inert?: boolean
  readonly children: ReactNode
}

/** Keeps its content in place within its parent, whichever of them changes its size. */
export function PlacedPanel({ anchor, place, shown, inert, children }: PlacedPanelProps) {
  const panel = useRef<HTMLDivElement>(null)
  const motion = useMotionStyle(shown, (...all) => {
    const least = Math.min(...all)
    // Never 0: what cannot be seen takes no focus.
    return { '--glass-fade': Math.min(0.02 + 2 * least, 1), scale: least === 1 ? 'none' : 0.8 + 0.2 * least }
  })

  useLayoutEffect(() => {
    const element = panel.current
    const parent = element?.parentElement
    if (!element || !parent) return
    const put = () => {
      const origin = anchor(element)
      if (!origin) return
      const bounds = parent.getBoundingClientRect()
      const { offsetWidth: width, offsetHeight: height, style } = element
      const { left, top } = place(origin, { width, height }, bounds)
      style.left = `${Math.round(left - bounds.left)}px`
      style.top = `${Math.round(top - bounds.top)}px`
      const originX = clamp((origin.left + origin.right) / 2 - left, 0, width)
      const originY = clamp((origin.top + origin.bottom) / 2 - top, 0, height)
      style.transformOrigin = `${originX}px ${originY}px`
    }
    put()
    const observer = new ResizeObserver(put)
    observer.observe(element)
    observer.observe(parent)
    return () => observer.disconnect()
  })

  return (
    <div
      ref={mergeRefs<HTMLDivElement>(panel, motion)}
      className={styles.placed}
      inert={inert}
      data-glass-fading
    >
      {children}
    </div>
  )
}
