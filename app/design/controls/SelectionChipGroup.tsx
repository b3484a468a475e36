import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { useAnimatedValue, writeStyle } from '../motion/motion.ts'
import { PressableBox } from '../press/PressableBox.tsx'
import { coversMostOf, type Rect, rectBetween } from './chip_rects.ts'
import styles from './SelectionChipGroup.module.css'

export interface SelectionChip<Value extends string> {
  readonly value: Value
  readonly label: string
  /** The element's key. */
  readonly key?: string
  readonly onLongPress?: () => void
}

interface SelectionChipGroupProps<Value extends string> {
  readonly chips: readonly SelectionChip<Value>[]
  readonly selected: Value
  readonly onSelected: (value: Value) => void
  /** In lines below each other, in place of one row. */
  readonly wrap?: boolean
  readonly highlightKey?: string
  readonly 'data-testid'?: string
}

/** Chips of which one is chosen; its mark glides from the old one to the new one. */
export function SelectionChipGroup<Value extends string>({
  chips,
  selected,
  onSelected,
  wrap = false,
  highlightKey,
  'data-testid': key,
}: SelectionChipGroupProps<Value>): ReactNode {
  const group = useRef<HTMLDivElement>(null)
  const highlight = useRef<HTMLSpanElement>(null)
  const way = useRef<{ from: Rect; to: Rect }>(undefined)
  const move = useAnimatedValue(1)

  const draw = () => {
    if (!highlight.current || !group.current) return
    const rect = way.current && rectBetween(way.current.from, way.current.to, move.value)
    highlight.current.hidden = !rect
    if (rect) {
      const { left, top, width, height } = rect
      writeStyle(highlight.current, {
        translate: `${left}px ${top}px`,
        width: `${width}px`,
        height: `${height}px`,
      })
    }
    for (const chip of chipsIn(group.current)) {
      chip.toggleAttribute('data-covered', rect !== undefined && coversMostOf(rectOf(chip), rect))
    }
  }
  const showAt = (to: Rect | undefined) => {
    way.current = to && { from: to, to }
    move.set(1)
    draw()
  }
  const selectedRect = () => {
    const chip = group.current && chipsIn(group.current).find((chip) => chip.dataset.value === selected)
    return chip ? rectOf(chip) : undefined
  }

  useLayoutEffect(() => move.subscribe(draw))
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another selection makes it glide
  useLayoutEffect(() => {
    const to = selectedRect()
    if (!way.current || !to) return showAt(to)
    way.current = { from: rectBetween(way.current.from, way.current.to, move.value), to }
    move.set(0)
    void move.animateTo(1, { durationMs: 340 })
  }, [selected])
  // biome-ignore lint/correctness/useExhaustiveDependencies: other chips may have moved the selected one
  useLayoutEffect(() => {
    const element = group.current as HTMLDivElement
    const resizing = new ResizeObserver(() => {
      const to = selectedRect()
      if (JSON.stringify(to) !== JSON.stringify(way.current?.to)) showAt(to)
    })
    for (const chip of [element, ...chipsIn(element)]) resizing.observe(chip)
    return () => resizing.disconnect()
  }, [chips, selected])

  return (
    <div ref={group} className={styles.group} data-wrap={wrap || undefined} data-testid={key}>
      <span ref={highlight} aria-hidden className={styles.highlight} data-testid={highlightKey} />
      {chips.map(({ value, label, key, onLongPress }) => (
        <PressableBox
          key={value}
          className={styles.chip}
          borderRadius={30}
          aria-pressed={value === selected}
          data-value={value}
          data-testid={key}
          onTap={() => onSelected(value)}
          onLongPress={onLongPress}
        >
          {label}
        </PressableBox>
      ))}
    </div>
  )
}

function chipsIn(group: HTMLElement): HTMLElement[] {
  return [...group.querySelectorAll<HTMLElement>('[data-value]')]
}

function rectOf({ offsetLeft, offsetTop, offsetWidth, offsetHeight }: HTMLElement): Rect {
  return { left: offsetLeft, top: offsetTop, width: offsetWidth, height: offsetHeight }
}
