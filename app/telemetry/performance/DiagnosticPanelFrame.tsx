import type { ComponentProps } from 'react'
import styles from './DiagnosticPanelFrame.module.css'

interface DiagnosticPanelFrameProps extends ComponentProps<'section'> {
  readonly corner: 'top' | 'bottom'
}

/** The dark card at the right edge in which the browser shows what happens inside it, above everything else. */
export function DiagnosticPanelFrame({ corner, className = '', ...rest }: DiagnosticPanelFrameProps) {
  return <section {...rest} dir="ltr" className={`${styles.frame} ${styles[corner]} ${className}`} />
}
