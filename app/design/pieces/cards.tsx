import type { ComponentProps, MouseEvent } from 'react'
import styles from './cards.module.css'

type CardProps = ComponentProps<'div'>

/** Holds rows, one right below the other. */
export function GroupedRowsCard({ className = '', ...rest }: CardProps) {
  return <div {...rest} className={`${styles.card} ${styles.rows} ${className}`} />
}

/** A section of the start page. */
export function ElevatedSurfaceCard({
  elevated = true,
  className = '',
  ...rest
}: CardProps & { readonly elevated?: boolean }) {
  const classes = [styles.card, styles.elevatedSurface, elevated && styles.elevated, className]
  return <div {...rest} className={classes.filter(Boolean).join(' ')} />
}

/** Sets one entry or notice apart. */
export function OutlinedInfoBox({
  cornerRadius,
  className = '',
  style,
  ...rest
}: CardProps & { readonly cornerRadius: number }) {
  const classes = `${styles.card} ${styles.info} ${className}`
  return <div {...rest} className={classes} style={{ borderRadius: cornerRadius, ...style }} />
}

/** Floats below a text field and leaves it the focus. */
export function FloatingPanelCard({ className = '', ...rest }: CardProps) {
  const keepFocus = (event: MouseEvent) => {
    if (!(event.target as Element).closest('input, textarea, [contenteditable]')) event.preventDefault()
  }
  // biome-ignore lint/a11y/noStaticElementInteractions: a press does nothing here but leave the focus alone
  return <div onMouseDown={keepFocus} {...rest} className={`${styles.card} ${styles.panel} ${className}`} />
}

/** The preview of a tab. */
export function ShadowCard({ className = '', ...rest }: CardProps) {
  return <div {...rest} className={`${styles.shadowCard} ${className}`} />
}
