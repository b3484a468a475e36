import type { ReactNode } from 'react'
import { showGlassSheet } from '../../design/overlays/GlassPopupSheet.tsx'
import styles from './learning_sheet.module.css'

/** Resolves once it has gone. Described by a function, so that its texts follow the language. */
export function showLearningSheet(describe: () => { title: string; children: ReactNode }): Promise<void> {
  return showGlassSheet(() => {
    const { title, children } = describe()
    return { title, children: <div className={styles.content}>{children}</div> }
  })
}
