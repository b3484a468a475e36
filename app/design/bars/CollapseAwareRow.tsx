import type { ReactNode } from 'react'
import styles from './CollapseAwareRow.module.css'
import { CollapseMorph } from './CollapseMorph.tsx'
import type { ScrollCollapseController } from './scroll_collapse.ts'

interface CollapseAwareRowProps {
  readonly controller: ScrollCollapseController
  readonly leading: ReactNode
  readonly middle?: ReactNode
  readonly trailing: ReactNode
  readonly gap?: number
}

/** A floating row of buttons around something wide; each part gives way by itself. */
export function CollapseAwareRow({ controller, leading, middle, trailing, gap = 12 }: CollapseAwareRowProps) {
  return (
    <div className={styles.row} style={{ gap }}>
      <CollapseMorph controller={controller}>{leading}</CollapseMorph>
      <CollapseMorph controller={controller} className={styles.middle}>
        {middle}
      </CollapseMorph>
      <CollapseMorph controller={controller}>{trailing}</CollapseMorph>
    </div>
  )
}
