import type { ReactNode } from 'react'
import styles from './AuthHead.module.css'

/** What the card asks for now. */
export function AuthHead({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <header className={styles.head}>
      <h1>{title}</h1>
      <p role="status">{children}</p>
    </header>
  )
}
