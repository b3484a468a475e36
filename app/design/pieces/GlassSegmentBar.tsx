import type { LucideIcon } from 'lucide-react'
import { GlassPanel } from '../press/GlassPanel.tsx'
import { framePress } from '../press/jelly.ts'
import { PressableBox } from '../press/PressableBox.tsx'
import styles from './GlassSegmentBar.module.css'
import { HoverTip } from './HoverTip.tsx'

export interface GlassSegmentBarItem {
  /** The element's key. */
  readonly key: string
  readonly icon: LucideIcon
  readonly label: string
  readonly onTap?: (() => void) | undefined
  readonly onLongPress?: (() => void) | undefined
}

interface GlassSegmentBarProps {
  readonly items: readonly GlassSegmentBarItem[]
  readonly width?: number | string
  readonly height?: number
  readonly cornerRadius?: number
  readonly borderColour?: string | undefined
  readonly tint?: string | undefined
  readonly shadow?: string | undefined
}

/** A capsule of equally wide icon actions. */
export function GlassSegmentBar({
  items,
  width = 96,
  height = 52,
  cornerRadius = 26,
  borderColour,
  tint,
  shadow,
}: GlassSegmentBarProps) {
  return (
    <GlassPanel
      className={styles.bar}
      style={{ width, height }}
      fillColour={tint}
      glassColour={tint}
      profile={framePress}
      {...{ cornerRadius, borderColour, shadow }}
    >
      {items.map(({ key, icon: Icon, label, onTap, onLongPress }) => (
        <HoverTip key={key} text={label}>
          <PressableBox
            data-testid={key}
            aria-label={label}
            className={styles.item}
            borderRadius={cornerRadius}
            onTap={onTap}
            onLongPress={onTap && onLongPress}
          >
            <Icon aria-hidden size={18} />
          </PressableBox>
        </HoverTip>
      ))}
    </GlassPanel>
  )
}
