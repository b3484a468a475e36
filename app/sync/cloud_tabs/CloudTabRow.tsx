import { ArrowUpRight, LockKeyhole } from 'lucide-react'
import type { ReactNode } from 'react'
import type { CloudTabRecord } from '../../../protocol/sync.ts'
import { siteLocation, siteTitle } from '../../browser/history/site_text.ts'
import { resolveInternalPage } from '../../browser/tabs/internal_pages.ts'
import { PressableBox } from '../../design/press/PressableBox.tsx'
import { CloudTabIcon } from './CloudTabIcon.tsx'
import styles from './CloudTabRow.module.css'

interface CloudTabRowProps {
  readonly tab: CloudTabRecord
  readonly deviceId: string
  /** Behind where the page lies. */
  readonly detail?: string
  readonly hasArrow?: boolean
  readonly onOpen: () => void
}

/** A page that is open on another device. */
export function CloudTabRow({ tab, deviceId, detail, hasArrow, onOpen }: CloudTabRowProps) {
  const title = siteTitle(tab.title ?? '', tab.url)
  const location = resolveInternalPage(tab.url) === 'webView' ? siteLocation(tab.url) : tab.url
  const details: readonly ReactNode[] = [location !== title && location, detail].filter(Boolean)
  return (
    <PressableBox
      className={styles.row}
      data-testid={`cloud-tab-${deviceId}-${tab.tabId}`}
      aria-label={title}
      onTap={onOpen}
    >
      <CloudTabIcon tab={tab} size={40} />
      <span className={styles.texts}>
        <span className={styles.title}>{title}</span>
        <span className={styles.details}>
          {tab.isLocked && <LockKeyhole aria-hidden size={12} />}
          {details.join(' · ')}
        </span>
      </span>
      {hasArrow && <ArrowUpRight aria-hidden size={18} className={styles.arrow} />}
    </PressableBox>
  )
}
