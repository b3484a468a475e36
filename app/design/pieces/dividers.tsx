import styles from './dividers.module.css'

/** A line between rows that begins where their text does. */
export function InsetDividerLine({ startInset = 0 }: { readonly startInset?: number }) {
  return <div className={styles.line} style={{ marginInlineStart: startInset }} />
}

/** A line of one pixel of the screen, however many of them make a CSS pixel. */
export function HairlineDivider() {
  return <div className={styles.hairline} />
}
