import type { ComponentProps } from 'react'
import styles from './BorderedPanel.module.css'

interface BorderedPanelProps extends ComponentProps<'div'> {
  readonly padding?: number | string
  readonly cornerRadius?: number
  readonly borderWidth?: number
  readonly background?: string
  readonly borderColour?: string
}

/** A flat box with an outline, for a form or a notice. */
export function BorderedPanel({
  padding,
  cornerRadius = 16,
  borderWidth = 1,
  background = 'var(--container-surface)',
  borderColour = 'var(--subtle-line)',
  className = '',
  style,
  ...rest
}: BorderedPanelProps) {
  const look = { padding, borderRadius: cornerRadius, borderWidth, background, borderColor: borderColour }
  return <div {...rest} className={`${styles.panel} ${className}`} style={{ ...look, ...style }} />
}
