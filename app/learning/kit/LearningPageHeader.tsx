import styles from './LearningPageHeader.module.css'

interface LearningPageHeaderProps {
  readonly title: string
  readonly subtitle?: string | undefined
}

/** What a page or a card of the learning home is about. */
export function LearningPageHeader({ title, subtitle }: LearningPageHeaderProps) {
  return (
    <header className={styles.header}>
      <h2>{title}</h2>
      {subtitle && <p>{subtitle}</p>}
    </header>
  )
}
