import { ChevronRight, type LucideIcon } from 'lucide-react'
import { PressableRow } from '../../../design/lists/PressableRow.tsx'
import styles from './ModelRow.module.css'

interface ModelRowProps {
  readonly icon?: LucideIcon
  readonly name: string
  /** Smaller, on the same line. */
  readonly detail?: string
  readonly onTap: () => void
  readonly 'data-testid': string
}

/** One line below its provider. */
export function ModelRow({ icon: Icon, name, detail, ...rest }: ModelRowProps) {
  return (
    <PressableRow {...rest} className={styles.row}>
      {Icon && <Icon aria-hidden size={16} />}
      <span className={styles.texts}>
        {name} {detail && <small>{detail}</small>}
      </span>
      <ChevronRight aria-hidden size={16} />
    </PressableRow>
  )
}
