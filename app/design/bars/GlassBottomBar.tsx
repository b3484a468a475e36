import { type CSSProperties, useRef } from 'react'
import { IndicatorRow } from '../controls/IndicatorRow.tsx'
import { useIndicatorMotion } from '../controls/indicator_motion.ts'
import type { PagePosition } from '../controls/page_position.ts'
import { GlassBarItemView, type GlassBottomBarItem } from '../pieces/GlassBarItemView.tsx'
import { GlassDecoratedBox } from '../surface/GlassDecoratedBox.tsx'
import styles from './GlassBottomBar.module.css'
import { useBarDrag } from './use_bar_drag.ts'

interface GlassBottomBarProps {
  readonly items: readonly GlassBottomBarItem[]
  /** Beyond the items, the nearest one is marked. */
  readonly selectedIndex: number
  /** Also hears of a tap on the selected item, which screens use to go back to the top. */
  readonly onSelected: (index: number) => void
  /** Of the pager that shows what the items stand for: the mark travels with its pages, and a drag moves them. */
  readonly position?: PagePosition | undefined
  readonly height?: number
  readonly iconSize?: number
  readonly className?: string
}

/** A pill of equal places, one of them marked: tabs at the bottom of a page, or a choice in a row of settings. */
export function GlassBottomBar({
  items,
  selectedIndex,
  onSelected,
  position,
  height = 60,
  iconSize = 20,
  className = '',
}: GlassBottomBarProps) {
  const selected = Math.max(0, Math.min(selectedIndex, items.length - 1))
  const motion = useIndicatorMotion(selected, position)
  const row = useRef<HTMLDivElement>(null)
  useBarDrag({ row, count: items.length, selectedIndex, motion, position, onSelected })

  return (
    <GlassDecoratedBox
      role="group"
      className={`${styles.bar} ${className}`}
      cornerRadius={height / 2}
      clip={false}
      fillColour="var(--raised-surface)"
      borderColour="light-dark(rgb(from var(--subtle-line) r g b / 80%), rgb(from var(--subtle-line) r g b / 50%))"
      borderWidth={0.5}
      shadow="0 4px 16px light-dark(rgb(0 0 0 / 8%), rgb(0 0 0 / 24%))"
      style={{ height, '--indicator-radius': `${height / 2 - 4}px` } as CSSProperties}
    >
      {items.length > 0 && (
        <IndicatorRow
          ref={row}
          motion={motion}
          count={items.length}
          indicatorKey="vexlan-glass-bottom-bar-indicator"
          className={styles.row ?? ''}
        >
          {items.map((item, at) => (
            <div
              key={item.key ?? `${at} ${item.label}`}
              className={styles.place}
              style={{ '--at': at } as CSSProperties}
            >
              <GlassBarItemView
                item={item}
                iconSize={iconSize}
                isSelected={at === selectedIndex}
                animate={false}
                onTap={() => onSelected(at)}
              />
            </div>
          ))}
        </IndicatorRow>
      )}
    </GlassDecoratedBox>
  )
}
