import type { LucideIcon } from 'lucide-react'
import styles from './PulsingStatusIcon.module.css'

interface PulsingStatusIconProps {
  readonly icon: LucideIcon
  readonly colour: string
  readonly isActive: boolean
}

export function PulsingStatusIcon({ icon: Icon, colour, isActive }: PulsingStatusIconProps) {
  return (
    <span aria-hidden className={styles.plate} data-active={isActive || undefined} style={{ color: colour }}>
      <Icon size={12} />
    </span>
  )
}
