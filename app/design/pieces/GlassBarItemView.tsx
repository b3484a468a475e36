import type { LucideIcon } from 'lucide-react'
import type { CSSProperties } from 'react'
import { PressableBox } from '../press/PressableBox.tsx'
import { CountBadge } from './CountBadge.tsx'
import styles from './GlassBarItemView.module.css'

export interface GlassBottomBarItem {
  readonly label: string
  readonly icon?: LucideIcon
  readonly selectedIcon?: LucideIcon
  /** The element's key. */
  readonly key?: string
  readonly badgeCount?: number
}

interface GlassBarItemViewProps {
  readonly item: GlassBottomBarItem
  /**
   * 1 for the selected item, 0 for one that is a whole place or more away. To follow a finger without renders, leave
   * it out and write the custom property `--selection` on the item or above it.
   */
  readonly selection?: number
  /** Glides to a new selection. */
  readonly animate?: boolean
  readonly iconSize?: number
  readonly isSelected?: boolean
  readonly onTap: () => void
}

/** One item of the bottom bar. */
export function GlassBarItemView({
  item: { label, icon: Icon, selectedIcon: SelectedIcon = Icon, key, badgeCount = 0 },
  selection,
  isSelected = selection === 1,
  animate = true,
  iconSize = 20,
  onTap,
}: GlassBarItemViewProps) {
  const variables = {
    '--icon-size': `${iconSize}px`,
    ...(selection !== undefined && { '--selection': Math.min(Math.max(selection, 0), 1) }),
  } as CSSProperties
  return (
    <div className={styles.item} data-animate={animate || undefined} style={variables}>
      <PressableBox
        className={styles.pressable}
        onTap={onTap}
        borderRadius={20}
        aria-pressed={isSelected}
        aria-label={label || undefined}
        data-testid={key}
      >
        <span className={styles.content}>
          {Icon && SelectedIcon && (
            <span className={styles.icons}>
              <Icon aria-hidden className={SelectedIcon === Icon ? undefined : styles.plainIcon} />
              {SelectedIcon !== Icon && <SelectedIcon aria-hidden className={styles.selectedIcon} />}
            </span>
          )}
          {label && <span className={styles.label}>{label}</span>}
        </span>
        <span className={styles.badge}>
          <CountBadge count={badgeCount} />
        </span>
      </PressableBox>
    </div>
  )
}
