import styles from './ReleaseVersionCard.module.css'

/** The browser's name and version at the top of its notes. */
export function ReleaseVersionCard({ version }: { readonly version: string }) {
  return (
    <header className={styles.box}>
      <div className={styles.card}>
        <div className={styles.names}>
          <span className={styles.product}>
            <img src="/icon.png" alt="" />
            Vexlan
          </span>
          <span className={styles.version}>{version}</span>
        </div>
      </div>
    </header>
  )
}
