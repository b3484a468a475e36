import { useAtomValue } from 'jotai'
import { activeTabProvider } from '../workspace/workspace.ts'
import styles from './PageLoadProgressBar.module.css'

/** Under the address, while the page in front is loading. */
export function PageLoadProgressBar() {
  const { isLoading = false, progress = 0 } = useAtomValue(activeTabProvider) ?? {}
  return isLoading && <LoadProgress progress={progress} />
}

/** From 0 to 100, where there is nothing left to see. */
export function LoadProgress({ progress }: { readonly progress: number }) {
  if (progress >= 100) return undefined
  return (
    <span
      className={styles.track}
      role="progressbar"
      aria-valuenow={progress}
      data-testid="browser-page-load-progress"
    >
      <span className={styles.loaded} style={{ translate: `${progress - 100}%` }} />
    </span>
  )
}
