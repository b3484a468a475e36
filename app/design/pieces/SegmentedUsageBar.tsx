import type { CSSProperties } from 'react'
import { formatByteSize } from '../../l10n/byte_size.ts'
import styles from './SegmentedUsageBar.module.css'

interface UsageItem {
  readonly label: string
  readonly bytes: number
}

interface SegmentedUsageBarProps {
  readonly items: readonly UsageItem[]
  readonly showTotal?: boolean
  readonly showBar?: boolean
  readonly showLegend?: boolean
  /** A thinner bar, and two columns below it. */
  readonly compact?: boolean
  /** In bytes: the bar is full only when all of it is used. */
  readonly capacity?: number
  /** An item keeps its colour whatever the others hold. */
  readonly palette?: readonly string[]
  readonly trackColour?: string
}

const colours = [
  'light-dark(#007aff, #0a84ff)',
  'light-dark(#5ac8fa, #64d2ff)',
  'light-dark(#af52de, #bf5af2)',
  'light-dark(#ff9500, #ff9f0a)',
  'light-dark(#34c759, #30d158)',
  'light-dark(#ff2d55, #ff375f)',
  '#8e8e93',
]

/** What takes up room, and how much of it each. */
export function SegmentedUsageBar({
  items,
  showTotal = false,
  showBar = true,
  showLegend = false,
  compact = false,
  capacity = 0,
  palette = colours,
  trackColour = capacity > 0
    ? 'color-mix(in srgb, var(--foreground) 8%, transparent)'
    : 'var(--raised-surface)',
}: SegmentedUsageBarProps) {
  const total = items.reduce((sum, { bytes }) => sum + bytes, 0)
  const share = capacity > 0 ? Math.min(Math.max(total / capacity, 0.025), 1) : 1
  const colourAt = (place: number) => palette[place % palette.length] ?? colours[place % colours.length]
  return (
    <div className={styles.usage} data-compact={compact || undefined}>
      {showTotal && <div className={styles.total}>{formatByteSize(total)}</div>}
      {showBar && (
        <div aria-hidden className={styles.track} style={{ background: trackColour }}>
          <div className={styles.used} style={{ width: `${share * 100}%` }}>
            {items.map(({ label, bytes }, place) =>
              bytes > 0 ? (
                <span key={label} style={{ flexGrow: bytes, background: colourAt(place) }} />
              ) : undefined,
            )}
          </div>
        </div>
      )}
      {showLegend && (
        <ul className={styles.legend}>
          {items.map(({ label, bytes }, place) => (
            <li key={label} style={{ '--colour': colourAt(place) } as CSSProperties}>
              <span>{label}</span>
              <span className={styles.value}>
                {formatByteSize(bytes)} · {total === 0 ? 0 : ((bytes / total) * 100).toFixed(1)}%
              </span>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
