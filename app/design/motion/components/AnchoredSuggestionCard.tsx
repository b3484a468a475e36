import { type ReactNode, useEffect, useEffectEvent } from 'react'
import { useBackHandler } from '../../overlays/glass_modal_scope.ts'
import { GlassDecoratedBox } from '../../surface/GlassDecoratedBox.tsx'
import { easeInOutCubic } from '../curves.ts'
import { useWhile } from '../use_animated_value.ts'
import { useFlagMotion } from '../use_flag_motion.ts'
import { useMotionStyle } from '../use_motion_style.ts'
import styles from './AnchoredSuggestionCard.module.css'
import { type Anchor, placeAnchoredCard } from './anchored_card_place.ts'

interface AnchoredSuggestionCardProps {
  readonly isOpen: boolean
  /** Where the field lies in the overlay that holds the card. */
  readonly anchor: Anchor
  readonly openWidth: number
  readonly maxHeight: number
  /**
   * The field itself, now at the top of the card. Its styles may follow `--open` (0 to 1) and `--compaction`, which is
   * above 0 while the card still has the size of a low field.
   */
  readonly header: ReactNode
  readonly onDismiss: () => void
  /** True from the first moment of the way in to the last of the way out. */
  readonly onVisibleChange?: (isVisible: boolean) => void
  readonly children: ReactNode
}

/** A card that grows out of a field and holds what the field suggests. */
export function AnchoredSuggestionCard({
  isOpen,
  anchor,
  openWidth,
  maxHeight,
  header,
  onDismiss,
  onVisibleChange,
  children,
}: AnchoredSuggestionCardProps) {
  const opening = useFlagMotion(isOpen, { durationMs: 300, entersFromOff: true })
  const isVisible = useWhile(opening, (value) => value > 0) || isOpen
  const card = useMotionStyle([opening], (value) => {
    const open = easeInOutCubic(value)
    const { centre, width, cornerRadius, compaction } = placeAnchoredCard(anchor, openWidth, open)
    return {
      '--open': open,
      '--compaction': compaction,
      left: `clamp(12px, ${centre - width / 2}px, max(12px, 100% - ${width + 12}px))`,
      width: `${width}px`,
      borderRadius: `${cornerRadius}px`,
      opacity: value === 0 ? 0 : 1,
    }
  })
  const tellVisible = useEffectEvent((visible: boolean) => onVisibleChange?.(visible))
  useEffect(() => tellVisible(isVisible), [isVisible])
  useBackHandler(isOpen ? onDismiss : undefined)
  return (
    <GlassDecoratedBox
      ref={card}
      className={styles.card}
      style={{ top: anchor.top, maxHeight }}
      inert={!isOpen}
      fillColour="light-dark(rgb(255 255 255 / 64%), color-mix(in srgb, var(--container-surface) 78%, transparent))"
      borderColour="light-dark(rgb(255 255 255 / 72%), color-mix(in srgb, var(--foreground) 16%, transparent))"
      glassColour="color-mix(in srgb, light-dark(#fff, var(--container-surface)) 92%, transparent)"
      backdropFilter="blur(18px)"
      shadow="var(--small-shadow)"
    >
      {header}
      {isVisible && (
        // biome-ignore lint/a11y/noStaticElementInteractions: it only leaves the focus in the field
        <div className={styles.body} onMouseDown={(event) => event.preventDefault()}>
          {children}
        </div>
      )}
    </GlassDecoratedBox>
  )
}
