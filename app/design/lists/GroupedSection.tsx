import { Children, type ReactNode, useId } from 'react'
import styles from './GroupedSection.module.css'

interface GroupedSectionProps {
  readonly title?: string
  /** A note below the card. */
  readonly footer?: string
  /** `GroupedSectionRow`s or anything else as wide as the card. Without any, nothing shows. */
  readonly children: ReactNode
}

/** A card of related entries under a small title. */
export function GroupedSection({ title, footer, children }: GroupedSectionProps) {
  const titleId = useId()
  if (Children.toArray(children).length === 0) return null
  return (
    <section aria-labelledby={title && titleId}>
      {title && (
        <h2 id={titleId} className={styles.title}>
          {title}
        </h2>
      )}
      <div className={styles.card}>{children}</div>
      {footer && <p className={styles.footer}>{footer}</p>}
    </section>
  )
}
