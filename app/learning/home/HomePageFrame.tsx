import type { ReactNode } from 'react'
import styles from './HomePageFrame.module.css'

export interface HomePageProps {
  readonly isWide: boolean
}

/** One of the home's pages: it scrolls below the bars, its content in the middle of a wide window. */
export function HomePageFrame({ children }: { readonly children: ReactNode }) {
  return (
    <div className={styles.page}>
      <div className={styles.column} data-testid="学习内容列">
        {children}
      </div>
    </div>
  )
}
