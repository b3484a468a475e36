import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { clamp } from '../../../design/motion/interpolate.ts'
import { useAnimatedValue, useMotionStyle, useWhile } from '../../../design/motion/motion.ts'
import { followDrag } from '../../../design/press/follow_drag.ts'
import { GlassSurface } from '../../../design/surface/GlassSurface.tsx'
import styles from './ThreadSidebarDrawer.module.css'

interface ThreadSidebarDrawerProps {
  readonly isOpen: boolean
  /** The person has dragged it away. */
  readonly onClosed: () => void
  readonly drawer: ReactNode
  readonly children: ReactNode
}

const width = 304
const gap = 16
const spring = { bounce: 0.08, durationMs: 440 }

/** A card that comes from the left and moves the content aside. */
export function ThreadSidebarDrawer({ isOpen, onClosed, drawer, children }: ThreadSidebarDrawerProps) {
  const position = useAnimatedValue(isOpen ? 1 : 0)
  const isSeen = useWhile(position, (value) => value > 0) || isOpen
  const card = useRef<HTMLDivElement>(null)
  const content = useMotionStyle([position], (value) => ({ left: `${clamp(value) * (width + gap)}px` }))
  const mover = useMotionStyle([position], (value) => ({
    translate: `${-(1 - clamp(value)) * (width + gap)}px`,
  }))
  useEffect(() => {
    void position.springTo(isOpen ? 1 : 0, spring)
  }, [position, isOpen])

  const drag = useEffectEvent(() => ({
    canStart: () => isOpen,
    start: () => position.stop(),
    moveBy: (distance: number) => position.set(clamp(position.value + distance / width)),
    end(pixelsPerSecond: number) {
      const velocity = pixelsPerSecond / width
      const closes = velocity < -0.5 || (position.value < 0.65 && velocity < 0.5)
      void position.springTo(closes ? 0 : 1, { ...spring, velocity })
      if (closes) onClosed()
    },
    cancel: () => void position.springTo(isOpen ? 1 : 0, spring),
  }))
  useEffect(() => {
    if (isSeen && card.current) return followDrag(card.current, 'x', () => drag())
  }, [isSeen])
  return (
    <div className={styles.frame}>
      <div ref={content} className={styles.content}>
        {children}
      </div>
      {isSeen && (
        <div ref={mover} className={styles.mover} style={{ width }} inert={!isOpen}>
          <GlassSurface ref={card} glass cornerRadius={32} className={styles.card}>
            {drawer}
          </GlassSurface>
        </div>
      )}
    </div>
  )
}
