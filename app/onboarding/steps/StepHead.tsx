import styles from './StepHead.module.css'

export function StepHead({ title, subtitle }: { readonly title: string; readonly subtitle?: string }) {
  return (
    <header className={styles.head}>
      <h1>{title}</h1>
      {subtitle && <p>{subtitle}</p>}
    </header>
  )
}
