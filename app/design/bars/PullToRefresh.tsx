import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { useAnimatedValue, useMotionStyle } from '../motion/motion.ts'
import { Spinner } from '../pieces/Spinner.tsx'
import styles from './PullToRefresh.module.css'

/** How far a finger pulls until letting go refreshes. */
const neededPixels = 80
const mostPixels = 130

interface PullToRefreshProps {
  readonly onRefresh: () => void
  readonly children: ReactNode
}

/** Content that is pulled down beyond its top is read anew. It belongs right into what scrolls. */
export function PullToRefresh({ onRefresh, children }: PullToRefreshProps) {
  const box = useRef<HTMLDivElement>(null)
  const pull = useAnimatedValue(0)
  const mark = useMotionStyle([pull], (pixels) => ({
    opacity: Math.min(pixels / neededPixels, 1),
    translate: `0 ${pixels / 2 - 30}px`,
    rotate: `${pixels * 2}deg`,
  }))
  const refresh = useEffectEvent(onRefresh)
  useEffect(() => {
    const scroller = box.current?.parentElement as HTMLElement
    let fromY: number | undefined
    const start = ({ touches: [finger, another] }: TouchEvent) => {
      fromY = finger && !another && scroller.scrollTop <= 0 ? finger.clientY : undefined
    }
    const move = ({ touches: [finger] }: TouchEvent) => {
      if (fromY === undefined || !finger) return
      if (scroller.scrollTop > 0) fromY = undefined
      pull.set(fromY === undefined ? 0 : Math.min(Math.max(finger.clientY - fromY, 0), mostPixels))
    }
    const end = ({ type }: TouchEvent) => {
      if (type === 'touchend' && pull.value >= neededPixels) refresh()
      fromY = undefined
      if (pull.value > 0) void pull.springTo(0, { bounce: 0, durationMs: 300 })
    }
    const options = { passive: true }
    scroller.addEventListener('touchstart', start, options)
    scroller.addEventListener('touchmove', move, options)
    scroller.addEventListener('touchend', end)
    scroller.addEventListener('touchcancel', end)
    return () => {
      scroller.removeEventListener('touchstart', start)
      scroller.removeEventListener('touchmove', move)
      scroller.removeEventListener('touchend', end)
      scroller.removeEventListener('touchcancel', end)
    }
  }, [pull])
  return (
    <div ref={box} className={styles.box}>
      <div ref={mark} aria-hidden className={styles.mark}>
        <Spinner />
      </div>
      {children}
    </div>
  )
}
