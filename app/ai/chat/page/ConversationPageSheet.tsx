import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { clamp } from '../../../design/motion/interpolate.ts'
import { PhysicalSpring, useAnimatedValue, useMotionStyle, useWhile } from '../../../design/motion/motion.ts'
import { useBackHandler } from '../../../design/overlays/glass_modal_scope.ts'
import { followDrag } from '../../../design/press/follow_drag.ts'
import styles from './ConversationPageSheet.module.css'

interface ConversationPageSheetProps {
  readonly isOpen: boolean
  /** The page below was there first: Back leads to it. */
  readonly leadsBack: boolean
  /** What the sheet itself decides: by a drag, or on Back. */
  readonly onChanged: (isOpen: boolean) => void
  readonly below: ReactNode
  readonly children: ReactNode
}

/** A page that covers the one below it and can be drawn down by the handle at its top. */
export function ConversationPageSheet({
  isOpen,
  leadsBack,
  onChanged,
  below,
  children,
}: ConversationPageSheetProps) {
  const position = useAnimatedValue(isOpen ? 1 : 0)
  const isSeen = useWhile(position, (value) => value > 0) || isOpen
  const isCovering = useWhile(position, (value) => value === 1)
  const sheet = useRef<HTMLDivElement>(null)
  const handle = useRef<HTMLDivElement>(null)
  const belowStyle = useMotionStyle([position], (value) => ({ scale: 1 - 0.035 * clamp(value) }))
  const sheetStyle = useMotionStyle([position], (value) => {
    const open = clamp(value)
    return {
      translate: `0 ${(1 - open) * 100}%`,
      scale: open === 1 ? 'none' : 0.88 + 0.12 * open,
      borderRadius: `${32 * (1 - open)}px`,
    }
  })

  const settle = (end: 0 | 1, velocity = position.velocity) =>
    position.follow(
      new PhysicalSpring({
        mass: 1,
        stiffness: 320,
        damping: 34,
        start: position.value,
        end,
        velocity,
        rest: 0.0005,
      }),
    )
  const followInput = useEffectEvent(() => {
    const end = isOpen ? 1 : 0
    if (position.value !== end) settle(end)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever somebody opens or closes it
  useEffect(() => followInput(), [isOpen])
  useBackHandler(isOpen && leadsBack ? () => onChanged(false) : undefined)

  const drag = useEffectEvent(() => {
    const height = sheet.current?.offsetHeight || innerHeight
    return {
      canStart: () => isOpen,
      start: () => position.stop(),
      moveBy: (distance: number) => position.set(clamp(position.value - distance / height)),
      end(pixelsPerSecond: number) {
        const velocity = -pixelsPerSecond / height
        const opens = Math.abs(velocity) > 0.5 ? velocity > 0 : position.value > 0.65
        settle(opens ? 1 : 0, velocity)
        if (!opens) onChanged(false)
      },
      cancel: () => settle(1),
    }
  })
  useEffect(() => {
    if (handle.current) return followDrag(handle.current, 'y', () => drag())
  }, [])
  return (
    <div className={styles.frame}>
      <div ref={belowStyle} className={styles.below} inert={isOpen} data-covered={isCovering || undefined}>
        {below}
      </div>
      <div className={styles.mover} data-seen={isSeen || undefined} inert={!isOpen}>
        <div
          ref={(element) => {
            sheet.current = element
            sheetStyle(element)
          }}
          className={styles.sheet}
        >
          {children}
          <div ref={handle} className={styles.handle} data-testid="conversation-page-drag-handle" />
        </div>
      </div>
    </div>
  )
}
