import { type ReactNode, useEffect, useRef } from 'react'
import styles from './TabStripSlot.module.css'

interface TabStripSlotProps {
  readonly width: number
  /** Changes when the strip itself gets another width: its tabs then follow at once. */
  readonly stripMeasure: number
  readonly isLast?: boolean
  readonly hasDivider?: boolean
  readonly instant?: boolean
  readonly children: ReactNode
  readonly 'data-testid'?: string
}

/** The place of one tab in the strip of the wide window. */
export function TabStripSlot({
  width,
  stripMeasure,
  isLast = false,
  hasDivider = false,
  instant = false,
  children,
  ...rest
}: TabStripSlotProps) {
  const lastMeasure = useRef(stripMeasure)
  const isAtOnce = instant || lastMeasure.current !== stripMeasure
  useEffect(() => {
    lastMeasure.current = stripMeasure
  })
  return (
    <div
      {...rest}
      className={styles.slot}
      data-divider={hasDivider || undefined}
      style={{ width, marginInlineEnd: isLast ? 0 : 1.5, transitionDuration: isAtOnce ? '0ms' : '220ms' }}
    >
      {children}
    </div>
  )
}
