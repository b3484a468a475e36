import { type ComponentProps, useLayoutEffect, useRef, useState } from 'react'
import { playAnimation } from '../play_animation.ts'
import { reducesMotion } from '../reduced_motion.ts'

interface BlurInEntranceProps extends ComponentProps<'div'> {
  /** Counts only for what is visible from the start: its place in the list × 45 ms. */
  readonly delayMs?: number
}

/** Comes into focus when it is first scrolled into view. */
export function BlurInEntrance({ delayMs = 0, style, ...rest }: BlurInEntranceProps) {
  const box = useRef<HTMLDivElement>(null)
  const [hasEntered, setHasEntered] = useState(reducesMotion)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it enters once, whatever changes later
  useLayoutEffect(() => {
    if (hasEntered) return
    const element = box.current as HTMLDivElement
    let isFirstLook = true
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (entry?.isIntersecting) {
          observer.disconnect()
          setHasEntered(true)
          void playAnimation(element, [blurred, nearlyThere], {
            durationMs: 620,
            delayMs: isFirstLook ? delayMs : 0,
          })
        }
        isFirstLook = false
      },
      { scrollMargin: '0px 0px -32px 0px' },
    )
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return <div {...rest} ref={box} style={hasEntered ? style : { ...style, opacity: 0 }} />
}

const blurred = {
  opacity: 0,
  scale: 0.92,
  translate: '0 10px',
  // Flat glass is asked for where blurring costs too much.
  filter: 'blur(calc(10px * var(--glass-depth)))',
  pointerEvents: 'none',
}
const nearlyThere = { opacity: 1, scale: 1, translate: '0 0', filter: 'blur(0)', pointerEvents: 'none' }
