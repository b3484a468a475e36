import type { ReactNode } from 'react'
import { type Animated, useMotionStyle } from '../motion/motion.ts'
import styles from './HeroPage.module.css'
import type { HeroMoment } from './hero_flight.ts'

interface Size {
  readonly width: number
  readonly height: number
}

interface HeroMorphFrameProps {
  /** Asked for the moment on every step of `progress`. */
  readonly moment: () => HeroMoment
  readonly progress: Animated
  readonly size: Size
  readonly children: ReactNode
  /** What the shape itself shows, and how large that is there. */
  readonly content: ReactNode
  readonly contentSize: Size | undefined
}

/** A page in a frame that changes its shape. The page itself keeps its size, so nothing in it is laid out anew. */
export function HeroMorphFrame({
  moment,
  progress,
  size,
  children,
  content,
  contentSize,
}: HeroMorphFrameProps) {
  const shadow = useMotionStyle([progress], () => {
    const { frame } = moment()
    const { shadowOffset, shadowBlur, shadowOpacity } = frame
    return {
      ...placeOf(frame),
      boxShadow:
        shadowOpacity === 0 ? 'none' : `0 ${shadowOffset}px ${shadowBlur}px rgb(0 0 0 / ${shadowOpacity})`,
    }
  })
  const frame = useMotionStyle([progress], () => placeOf(moment().frame))
  const page = useMotionStyle([progress], () => {
    const { transform, pageOpacity } = moment()
    const { x, y, scale } = transform
    // At rest it is no layer of its own: what is fixed in the page is fixed to the window.
    const isWhole = x === 0 && y === 0 && scale === 1
    return { transform: isWhole ? 'none' : `translate(${x}px, ${y}px) scale(${scale})`, opacity: pageOpacity }
  })
  const shape = useMotionStyle([progress], () => {
    const { frame: place, contentOpacity } = moment()
    return {
      // As wide as the frame: covering a tall one, its words would grow to giants.
      scale: place.width / (contentSize ?? size).width,
      opacity: contentOpacity,
      visibility: contentOpacity === 0 ? 'hidden' : 'visible',
    }
  })
  return (
    <>
      <div ref={shadow} className={styles.shadow} />
      <div ref={frame} className={styles.frame}>
        <div ref={page} className={styles.page} style={{ width: size.width, height: size.height }}>
          {children}
        </div>
        {contentSize && (
          <div
            ref={shape}
            className={styles.shape}
            style={{ width: contentSize.width, height: contentSize.height }}
            aria-hidden
            inert
          >
            {content}
          </div>
        )}
      </div>
    </>
  )
}

function placeOf({ left, top, width, height, radius }: HeroMoment['frame']) {
  return {
    translate: `${left}px ${top}px`,
    width: `${width}px`,
    height: `${height}px`,
    borderRadius: `${radius}px`,
  }
}
