import { type ReactNode, useRef } from 'react'
import { GlassDecoratedBox } from '../../surface/GlassDecoratedBox.tsx'
import { easeInOutCubic } from '../curves.ts'
import { useWhile } from '../use_animated_value.ts'
import { useFlagMotion } from '../use_flag_motion.ts'
import { useMotionStyle } from '../use_motion_style.ts'
import styles from './AnchoredSuggestionCard.module.css'
import { placeAnchoredCard } from './anchored_card_place.ts'

/** With more of the page behind it, small text on a dark card over a white page would be hard to read. */
const openColour = 'color-mix(in srgb, light-dark(#fff, var(--container-surface)) 94%, transparent)'

interface AnchoredSuggestionCardProps {
  readonly isOpen: boolean
  /** Of the field while the card is closed; its width is that of the parent. */
  readonly fieldHeight: number
  readonly openWidth: number
  readonly maxHeight: number | string
  /** The field itself. Its styles may follow `--open`, from 0 to 1. */
  readonly header: ReactNode
  readonly className?: string | undefined
  readonly children: ReactNode
}

/** A field that grows into a card with what it suggests. It takes no more room in the layout than the field. */
export function AnchoredSuggestionCard({
  isOpen,
  fieldHeight,
  openWidth,
  maxHeight,
  header,
  className = '',
  children,
}: AnchoredSuggestionCardProps) {
  const place = useRef<HTMLDivElement>(null)
  const opening = useFlagMotion(isOpen, { durationMs: 300 })
  const isVisible = useWhile(opening, (value) => value > 0) || isOpen
  const card = useMotionStyle([opening], (value) => {
    const open = easeInOutCubic(value)
    // Measuring a closed one would hold up whatever is being built below it.
    const field = value === 0 ? undefined : place.current?.getBoundingClientRect()
    if (!field) return { '--open': 0, left: 0, width: '100%', borderRadius: `${fieldHeight / 2}px` }
    const anchor = { left: field.left, width: field.width, height: fieldHeight }
    const { left, width, cornerRadius } = placeAnchoredCard(anchor, {
      openWidth,
      windowWidth: innerWidth,
      open,
    })
    return { '--open': open, left: `${left}px`, width: `${width}px`, borderRadius: `${cornerRadius}px` }
  })
  return (
    <div ref={place} className={`${styles.place} ${className}`} style={{ height: fieldHeight }}>
      <GlassDecoratedBox
        ref={card}
        className={styles.card}
        style={{ maxHeight }}
        fillColour={isVisible ? openColour : 'var(--control-fill)'}
        borderColour={
          isVisible
            ? 'light-dark(rgb(255 255 255 / 72%), color-mix(in srgb, var(--foreground) 16%, transparent))'
            : 'transparent'
        }
        glassColour={openColour}
        {...(isVisible && { backdropFilter: 'blur(18px)', shadow: 'var(--small-shadow)' })}
      >
        {header}
        {isVisible && (
          // biome-ignore lint/a11y/noStaticElementInteractions: it only leaves the focus in the field
          <div className={styles.body} inert={!isOpen} onMouseDown={(event) => event.preventDefault()}>
            {children}
          </div>
        )}
      </GlassDecoratedBox>
    </div>
  )
}
