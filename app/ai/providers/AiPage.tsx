import type { ReactNode } from 'react'
import { GlassNavPage } from '../../design/bars/GlassNavPage.tsx'
import { PageScrollArea } from '../../design/bars/PageScrollArea.tsx'
import { PullToRefresh } from '../../design/bars/PullToRefresh.tsx'
import styles from './AiPage.module.css'

interface AiPageProps {
  readonly title: string
  readonly onBack: () => void
  readonly closeKey: string
  /** The key of what scrolls. */
  readonly bodyKey?: string
  /** What a pull beyond the top does. */
  readonly onRefresh?: () => unknown
  readonly children: ReactNode
  readonly 'data-testid'?: string
}

/** A page about AI providers: one column, however wide the window is. */
export function AiPage({ bodyKey, onRefresh, children, ...page }: AiPageProps) {
  const column = <div className={styles.column}>{children}</div>
  return (
    <GlassNavPage {...page} contentInset={16} contentWidth={672} scrollable={false}>
      <PageScrollArea data-testid={bodyKey}>
        {onRefresh ? <PullToRefresh onRefresh={onRefresh}>{column}</PullToRefresh> : column}
      </PageScrollArea>
    </GlassNavPage>
  )
}
