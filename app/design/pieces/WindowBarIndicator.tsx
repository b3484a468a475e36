import type { ComponentProps } from 'react'
import styles from './WindowBarIndicator.module.css'

interface WindowBarIndicatorProps extends ComponentProps<'span'> {
  /** The selected item in the coordinates of the bar. */
  readonly rect: { readonly left: number; readonly width: number; readonly height: number }
  readonly visible?: boolean
  /** How far a finger has dragged it. */
  readonly dragOffset?: number
}

const inset = 3

/** The capsule under the selected item of the window bar. */
export function WindowBarIndicator({
  rect: { left, width, height },
  visible = true,
  dragOffset = 0,
  style,
  ...rest
}: WindowBarIndicatorProps) {
  if (!visible) return null
  return (
    <span
      aria-hidden
      data-testid="browser-window-bar-indicator"
      {...rest}
      className={styles.indicator}
      style={{ left: left + inset + dragOffset, width, height, ...style }}
    />
  )
}
