import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import styles from './IconTitle.module.css'

interface IconTitleProps {
  readonly icon: LucideIcon
  readonly isDanger?: boolean
  readonly children: ReactNode
}

/** The title of a dialog that is about the account itself. */
export function IconTitle({ icon: Icon, isDanger, children }: IconTitleProps) {
  return (
    <span className={styles.title}>
      <Icon aria-hidden size={20} color={isDanger ? 'var(--danger)' : undefined} />
      {children}
    </span>
  )
}
