import type { LucideIcon } from 'lucide-react'
import styles from './IconTile.module.css'

interface IconTileProps {
  readonly icon: LucideIcon
  readonly size: number
}

/** An icon on a rounded tile, where a row has no picture of its own. */
export function IconTile({ icon: Icon, size }: IconTileProps) {
  return (
    <span aria-hidden className={styles.tile} style={{ width: size, height: size, borderRadius: size / 4 }}>
      <Icon size={size * 0.62} />
    </span>
  )
}
