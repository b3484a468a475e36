import type { ReactNode } from 'react'
import styles from './GlassTabbedPage.module.css'
import { PageItemBar, type PageItems } from './PageItemBar.tsx'
import { PageScrollArea } from './PageScrollArea.tsx'
import { ScrollCollapseListener } from './ScrollCollapseListener.tsx'
import { useScrollCollapse } from './use_scroll_collapse.ts'

interface GlassTabbedPageProps extends PageItems {
  /** Content that scrolls by itself says `false` and uses `PageScrollArea`. */
  readonly scrollable?: boolean
  readonly children: ReactNode
  readonly 'data-testid'?: string
}

/** A page inside a panel that has a head already: just content and the items below it. */
export function GlassTabbedPage({
  scrollable = true,
  children,
  'data-testid': key,
  ...items
}: GlassTabbedPageProps) {
  const controller = useScrollCollapse()
  return (
    <div className={styles.page} data-testid={key}>
      <ScrollCollapseListener controller={controller} className={styles.content}>
        {scrollable ? <PageScrollArea>{children}</PageScrollArea> : children}
      </ScrollCollapseListener>
      <PageItemBar {...items} controller={controller} />
    </div>
  )
}
