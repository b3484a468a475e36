import type { ComponentType, ReactNode } from 'react'
import styles from './Gallery.module.css'

/** What a folder of components shows of itself. Its file ends in `.gallery.tsx` and is listed in `sections.ts`. */
export interface GallerySection {
  /** For `?section=` and the names of pictures. */
  readonly name: string
  readonly title: string
  readonly Content: ComponentType
  /** Keys of buttons that open something which Escape closes: it gets a picture of its own. */
  readonly openers?: readonly string[]
}

interface ExampleProps {
  readonly title: string
  /** One below the other, each as wide as the page. */
  readonly stacked?: boolean
  readonly children: ReactNode
}

export function Example({ title, stacked = false, children }: ExampleProps) {
  return (
    <figure className={styles.example}>
      <figcaption>{title}</figcaption>
      <div className={stacked ? styles.stack : styles.row}>{children}</div>
    </figure>
  )
}
