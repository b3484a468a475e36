import { type ReactNode, useId } from 'react'
import { GroupedRowsCard } from '../pieces/cards.tsx'
import styles from './SettingsSection.module.css'

interface SettingsSectionProps {
  readonly header?: string
  /** `SettingsRow`s or anything else as wide as the card. */
  readonly children: ReactNode
  readonly 'data-testid'?: string
}

/** A card of rows with lines between them, and what they are about above it. */
export function SettingsSection({ header, children, ...rest }: SettingsSectionProps) {
  const headerId = useId()
  return (
    <section {...rest} aria-labelledby={header && headerId}>
      {header && (
        <h2 id={headerId} className={styles.header}>
          {header}
        </h2>
      )}
      <GroupedRowsCard className={styles.rows ?? ''}>{children}</GroupedRowsCard>
    </section>
  )
}
