import { type CSSProperties, useLayoutEffect, useRef } from 'react'
import { ToggleButton, ToggleButtonGroup } from 'react-aria-components/ToggleButtonGroup'
import type { Animated } from '../motion/motion.ts'
import { IndicatorRow } from './IndicatorRow.tsx'
import { useIndicatorMotion } from './indicator_motion.ts'
import styles from './SegmentedTabStrip.module.css'

interface SegmentedTabStripProps {
  readonly segments: readonly { readonly label: string /** The element's key. */; readonly key?: string }[]
  readonly selectedIndex: number
  /** Hears of another segment than the selected one. Without it nothing can be chosen. */
  readonly onChanged?: ((index: number) => void) | undefined
  /** Of the pager that shows what the segments stand for: the mark then travels with its pages. */
  readonly position?: Animated | undefined
  /** Long labels take a second line, in place of a strip that scrolls. */
  readonly wraps?: boolean
  readonly height?: number
  readonly cornerRadius?: number
  /** What is chosen here, for a screen reader. */
  readonly label?: string
  readonly className?: string
  readonly 'data-testid'?: string
}

const gap = 4

/** A few short choices side by side, one of them marked. */
export function SegmentedTabStrip({
  segments,
  selectedIndex,
  onChanged,
  position,
  wraps = false,
  height = 42,
  cornerRadius = 21,
  label,
  className = '',
  'data-testid': key,
}: SegmentedTabStripProps) {
  const selected = Math.max(0, Math.min(selectedIndex, segments.length - 1))
  const motion = useIndicatorMotion(selected, position)
  const scroller = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const strip = scroller.current
    const segment = strip?.querySelectorAll<HTMLElement>('[role="radio"]')[selected]
    if (!strip || !segment || strip.scrollWidth <= strip.clientWidth) return
    strip.scrollTo({ left: segment.offsetLeft - (strip.clientWidth - segment.offsetWidth) / 2 })
  }, [selected])

  const shape = { '--strip-height': `${height}px`, '--strip-radius': `${cornerRadius}px` } as CSSProperties
  return (
    <div
      className={`${styles.track} ${className}`}
      style={shape}
      data-small={height < 36 || undefined}
      data-wraps={wraps || undefined}
      data-testid={key}
    >
      {segments.length > 0 && (
        <div ref={scroller} className={styles.scroller}>
          <IndicatorRow
            motion={motion}
            count={segments.length}
            gap={gap}
            indicatorKey="vexlan-glass-segmented-indicator"
            className={styles.row ?? ''}
          >
            <ToggleButtonGroup
              className={styles.segments ?? ''}
              aria-label={label}
              disallowEmptySelection
              isDisabled={!onChanged}
              selectedKeys={[selected]}
              onSelectionChange={([chosen]) => {
                if (chosen !== undefined && chosen !== selected) onChanged?.(Number(chosen))
              }}
            >
              {segments.map((segment, at) => (
                <ToggleButton
                  // biome-ignore lint/suspicious/noArrayIndexKey: a segment is its place
                  key={at}
                  id={at}
                  className={styles.segment ?? ''}
                  data-testid={segment.key}
                >
                  <span className={styles.label} data-label={segment.label}>
                    {segment.label}
                  </span>
                </ToggleButton>
              ))}
            </ToggleButtonGroup>
          </IndicatorRow>
        </div>
      )}
    </div>
  )
}
