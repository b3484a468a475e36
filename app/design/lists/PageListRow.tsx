import { ArrowUpRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { PressableBox, type PressableBoxProps } from '../press/PressableBox.tsx'
import { FileName } from './FileName.tsx'
import { NameLines } from './NameLines.tsx'
import styles from './PageListRow.module.css'

export interface PageListRowProps
  extends Pick<PressableBoxProps, 'onTap' | 'onTapAside' | 'onLongPress' | 'draggable' | 'onDragStart'> {
  readonly title: string
  /** The title is the name of a file. */
  readonly isFile?: boolean
  readonly subtitle: ReactNode
  readonly leading: ReactNode
  /** Lower, for a list beside others. */
  readonly isCompact?: boolean
  /** Has a press of its own. */
  readonly trailing?: ReactNode
  readonly 'data-testid'?: string
}

/** Something that a press opens, in the list of a page. */
export function PageListRow({
  title,
  isFile = false,
  subtitle,
  leading,
  isCompact = false,
  trailing,
  'data-testid': key,
  ...press
}: PageListRowProps) {
  return (
    <div className={styles.row} data-compact={isCompact || undefined} data-testid={key}>
      <PressableBox {...press} className={styles.main} borderRadius={isCompact ? 14 : 20} aria-label={title}>
        <span className={styles.icon}>{leading}</span>
        <NameLines
          name={isFile ? <FileName name={title} /> : title}
          detail={subtitle}
          className={styles.texts}
        />
        {!isCompact && <ArrowUpRight aria-hidden size={19} className={styles.arrow} />}
      </PressableBox>
      {trailing}
    </div>
  )
}
