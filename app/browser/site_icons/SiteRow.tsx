import { ArrowUpRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { NameLines } from '../../design/lists/NameLines.tsx'
import { PressableBox, type PressableBoxProps } from '../../design/press/PressableBox.tsx'
import { siteLocation } from '../history/site_text.ts'
import { SiteIcon } from './SiteIcon.tsx'
import styles from './SiteRow.module.css'

interface SiteRowProps extends Pick<PressableBoxProps, 'onTap' | 'onLongPress'> {
  readonly title: string
  readonly url: string
  /** In place of where the page lies. */
  readonly subtitle?: string
  /** Lower, for a list beside others. */
  readonly isCompact?: boolean
  /** Has a press of its own. */
  readonly trailing?: ReactNode
  readonly 'data-testid'?: string
}

/** A page in a list of saved ones. */
export function SiteRow({
  title,
  url,
  subtitle = siteLocation(url),
  isCompact = false,
  trailing,
  'data-testid': key,
  ...press
}: SiteRowProps) {
  return (
    <div className={styles.row} data-compact={isCompact || undefined} data-testid={key}>
      <PressableBox {...press} className={styles.main} borderRadius={isCompact ? 14 : 20} aria-label={title}>
        <span className={styles.icon}>
          <SiteIcon url={url} title={title} size={isCompact ? 28 : 40} />
        </span>
        <NameLines name={title} detail={subtitle} className={styles.texts} />
        {!isCompact && <ArrowUpRight aria-hidden size={19} className={styles.arrow} />}
      </PressableBox>
      {trailing}
    </div>
  )
}
