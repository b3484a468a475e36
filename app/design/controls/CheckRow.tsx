import type { ReactNode } from 'react'
import { PressableRow } from '../lists/PressableRow.tsx'
import styles from './CheckRow.module.css'

interface CheckRowProps {
  readonly label: string
  readonly selected: boolean
  /** In place of the check mark. */
  readonly trailing?: ReactNode
  readonly onTap: () => void
  readonly 'data-testid'?: string
}

/** A row that can be chosen; the check mark draws itself. */
export function CheckRow({ label, selected, trailing, onTap, ...rest }: CheckRowProps) {
  return (
    <PressableRow {...rest} className={styles.row} aria-pressed={selected} onTap={onTap}>
      <span className={styles.label}>{label}</span>
      {trailing ?? (
        <svg aria-hidden className={styles.mark} viewBox="0 0 18 18" data-selected={selected || undefined}>
          <path d="M2.88 9.36L7.2 13.68L15.48 3.96" pathLength={1} />
        </svg>
      )}
    </PressableRow>
  )
}
