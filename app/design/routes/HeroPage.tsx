import { type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { clamp } from '../motion/interpolate.ts'
import { useAnimatedValue, useMotionStyle } from '../motion/motion.ts'
import { gestureBlockers } from '../overlays/gesture_blockers.ts'
import { GlassModalScope, useBackHandler } from '../overlays/glass_modal_scope.ts'
import type { GlassModalContent } from '../overlays/overlay_stack.ts'
import { HeroMorphFrame } from './HeroMorphFrame.tsx'
import styles from './HeroPage.module.css'
import { HeroFlight, type HeroWay } from './hero_flight.ts'
import type { HeroLink, HeroSource } from './hero_link.ts'
import { plainShape } from './hero_shapes.ts'

interface HeroSpring {
  readonly durationMs: number
  readonly bounce: number
}

export interface HeroPageOptions {
  readonly spring?: HeroSpring
  /** For the way back, in place of `spring`. */
  readonly returnSpring?: HeroSpring
  readonly barrierColour?: string
  /** A tap on the page on its way back opens it again. */
  readonly canBeCaught?: boolean
}

interface HeroPageProps {
  readonly link: HeroLink
  /** As it was when the page was opened. */
  readonly source: HeroSource
  readonly release: () => void
  readonly modal: GlassModalContent<never>
  readonly options: HeroPageOptions
  readonly render: (page: GlassModalContent<never>) => ReactNode
}

/** The page flies out of its shape and, when it is closed, back into it. */
export function HeroPage({ link, source, release, modal, options, render }: HeroPageProps) {
  const { spring = { durationMs: 500, bounce: 0.33 }, returnSpring = spring } = options
  const progress = useAnimatedValue(0)
  const box = useRef<HTMLDivElement>(null)
  const [way, setWay] = useState(() => measure(source, undefined))
  const [flight] = useState(() => new HeroFlight(way))
  const measureAgain = () => {
    const measured = measure(link.source, box.current ?? undefined)
    flight.way = measured
    setWay(measured)
  }

  const fly = (to: 0 | 1, movement: Promise<boolean>, land: () => void) => {
    box.current?.setAttribute('data-flies', '')
    gestureBlockers.blockDuring(movement, 'pageRoute')
    void movement.then((hasArrived) => hasArrived && progress.value === to && land())
  }
  const open = () => fly(1, progress.springTo(1, spring), () => box.current?.removeAttribute('data-flies'))
  const close = (result?: never) => {
    if (flight.isClosing) return
    flight.turn(progress.value)
    measureAgain()
    const back = progress.springTo(0, { ...returnSpring, restDistance: 0.001, minSettleFraction: 1 })
    fly(0, back, () => {
      // The focus goes back to the shape only when that is seen.
      release()
      modal.close(result)
    })
  }
  const catchPage = () => {
    if (!flight.isClosing || !options.canBeCaught) return
    flight.turn(progress.value)
    open()
  }
  useBackHandler(() => close())

  const followSize = useEffectEvent(measureAgain)
  useLayoutEffect(() => {
    const resizing = new ResizeObserver(() => followSize())
    resizing.observe(box.current as HTMLElement)
    return () => resizing.disconnect()
  }, [])
  const begin = useEffectEvent(open)
  useLayoutEffect(() => {
    followSize()
    begin()
    return release
  }, [release])

  const scrim = useMotionStyle([progress], (value) => ({ opacity: clamp(value) }))
  const page = { ...modal, close }
  return (
    <div ref={box} className={styles.hero} data-flies="" onPointerDown={catchPage}>
      <div ref={scrim} className={styles.scrim} style={{ background: options.barrierColour }} />
      <HeroMorphFrame
        moment={() => flight.momentAt(progress.value)}
        progress={progress}
        size={way.page}
        content={source.content}
        contentSize={way.source}
      >
        <GlassModalScope value={page}>{render(page)}</GlassModalScope>
      </HeroMorphFrame>
    </div>
  )
}

/** Where the shape stands in the box that the page will fill. */
function measure(source: HeroSource | undefined, box: HTMLElement | undefined): HeroWay {
  const room = box?.getBoundingClientRect() ?? { left: 0, top: 0, width: innerWidth, height: innerHeight }
  const page = { ...plainShape, left: 0, top: 0, width: room.width, height: room.height }
  const place = source?.element.getBoundingClientRect()
  if (!source || !place || place.width === 0 || place.height === 0) return { source: undefined, page }
  const { width, height } = place
  const left = place.left - room.left
  return { source: { ...source.shape, left, top: place.top - room.top, width, height }, page }
}
