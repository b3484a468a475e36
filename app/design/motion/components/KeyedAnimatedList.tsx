import {
  type ComponentProps,
  type ReactElement,
  type ReactNode,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { cubicBezier, easeIn, easeOut, easeOutBack, easeOutCubic } from '../curves.ts'
import { playAnimation } from '../play_animation.ts'
import { reducesMotion } from '../reduced_motion.ts'
import styles from './KeyedAnimatedList.module.css'
import { firstRows, type ListRow, updateRows } from './list_rows.ts'
import { firstWindow, moveWindow } from './row_window.ts'
import { builtAhead, UnbuiltRows } from './UnbuiltRows.tsx'
import { ViewSwitcher } from './ViewSwitcher.tsx'

interface KeyedAnimatedListProps<Item> extends Omit<ComponentProps<'div'>, 'children'> {
  readonly items: readonly Item[]
  /** Two items with the same key are the same row. */
  readonly keyOf: (item: Item) => string
  /** One with another `key` takes its place with a fade. */
  readonly header?: ReactElement | undefined
  readonly emptyText?: string | undefined
  readonly emptyHeight: number
  /** Paints the block behind all rows. */
  readonly rowsClassName?: string | undefined
  readonly children: (item: Item) => ReactNode
}

/** What a window has room for. No more rows than that are built at first, or move at a time. */
const screenful = () => Math.ceil(innerHeight / 40)

/** A list that shows what changed: new rows drop in, those that left fade away, all others stay. */
export function KeyedAnimatedList<Item>({
  items,
  keyOf,
  header,
  emptyText,
  emptyHeight,
  rowsClassName,
  children,
  ...rest
}: KeyedAnimatedListProps<Item>) {
  const [list, setList] = useState(() => ({
    items,
    rows: firstRows(items, keyOf),
    built: firstWindow(screenful()),
  }))
  const { rows, built } = list
  if (list.items !== items) {
    const next = comeUnseenFrom(built.to, dropUnseenLeaving(updateRows(rows, items, keyOf)))
    const isAnother = newOf(next).length > screenful() || built.from >= next.length
    setList({ items, rows: next, built: isAnother ? firstWindow(screenful()) : built })
  }
  const remove = (id: number) =>
    setList((current) => ({ ...current, rows: current.rows.filter((row) => row.id !== id) }))
  // What is built only now was there before, as far as anybody could see.
  const build = (room: HTMLElement) => {
    const places = measureRows(room)
    setList((current) => ({
      items: current.items,
      rows: current.rows.map((row) => ({ ...row, entersAfterMs: undefined })),
      built: moveWindow(current.built, current.rows.length, places),
    }))
  }
  const unbuilt = {
    built: `${built.from} ${built.to}`,
    waitMs: newOf(rows).length > 0 ? longestEntranceMs : 0,
    onNear: build,
  }
  const shownEmptyText = items.length === 0 ? emptyText : undefined
  return (
    <div {...rest}>
      {header && (
        <ViewSwitcher viewKey={header.key ?? ''} timing={headerSwitch} className={styles.header}>
          {header}
        </ViewSwitcher>
      )}
      <div className={rowsClassName}>
        {built.from > 0 && <UnbuiltRows key="above" {...unbuilt} height={built.top} />}
        {rows.slice(built.from, built.to).map((row) => (
          <Row key={row.id} row={row} onGone={remove}>
            {children(row.item)}
          </Row>
        ))}
        {rows.length > built.to && (
          <UnbuiltRows key="below" {...unbuilt} height={(rows.length - built.to) * built.rowHeight} />
        )}
      </div>
      <ViewSwitcher viewKey={shownEmptyText ?? 'populated'} timing={emptyTextSwitch}>
        {shownEmptyText && (
          <div className={styles.empty} style={{ height: emptyHeight }}>
            {shownEmptyText}
          </div>
        )}
      </ViewSwitcher>
    </div>
  )
}

/** From the list's upper edge. */
function measureRows(room: HTMLElement) {
  const list = room.parentElement as HTMLElement
  const { top: listTop } = list.getBoundingClientRect()
  const rows = [...list.children].filter((child) => !child.ariaHidden)
  return {
    built: {
      count: rows.length,
      top: (rows[0]?.getBoundingClientRect().top ?? listTop) - listTop,
      bottom: (rows.at(-1)?.getBoundingClientRect().bottom ?? listTop) - listTop,
    },
    needed: { top: -listTop - builtAhead, bottom: innerHeight - listTop + builtAhead },
  }
}

const headerSwitch = { durationMs: 200, from: { translate: '0 12px' }, to: { translate: '0 -12px' } }
const emptyTextSwitch = { durationMs: 300, curve: easeOutCubic, from: { scale: 0.92 }, to: { scale: 0.92 } }

const newOf = (rows: readonly ListRow<unknown>[]) => rows.filter((row) => row.entersAfterMs !== undefined)

/** Nobody follows so many rows on their way out, and with reduced motion there is no way out. */
function dropUnseenLeaving<Item>(rows: ListRow<Item>[]): ListRow<Item>[] {
  const staying = rows.filter((row) => !row.isLeaving)
  return reducesMotion() || rows.length - staying.length > screenful() ? staying : rows
}

/** A list that goes on below what is built moves nothing in sight. */
function comeUnseenFrom<Item>(first: number, rows: ListRow<Item>[]): ListRow<Item>[] {
  return rows.map((row, index) => (index < first ? row : { ...row, entersAfterMs: undefined }))
}

interface RowProps {
  readonly row: ListRow<unknown>
  readonly onGone: (id: number) => void
  readonly children: ReactNode
}

function Row({ row: { id, isLeaving, entersAfterMs }, onGone, children }: RowProps) {
  const space = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it moves only when it comes or goes
  useLayoutEffect(() => {
    if (!space.current || !content.current) return
    if (isLeaving) void leave(space.current, content.current).then(() => onGone(id))
    else if (entersAfterMs !== undefined) enter(space.current, content.current, entersAfterMs)
  }, [isLeaving])
  return (
    <div ref={space} className={styles.space} inert={isLeaving}>
      <div ref={content}>{children}</div>
    </div>
  )
}

const durationMs = 320
const longestEntranceMs = 700
const collapse = cubicBezier(0.645, 0, 0.355, 0.955)

function enter(space: Element, content: Element, delayMs: number): void {
  const timing = { durationMs, delayMs }
  const faded = [
    { opacity: 0, pointerEvents: 'none' },
    { opacity: 1, pointerEvents: 'none' },
  ]
  void playAnimation(space, [{ height: '0px', offset: 0 }], timing)
  void playAnimation(content, faded, { ...timing, curve: easeOut })
  void playAnimation(content, [{ scale: 0.97, translate: '0 18px', offset: 0 }], {
    ...timing,
    curve: easeOutBack,
  })
}

/** From wherever it is: it may still be coming in. */
function leave(space: Element, content: Element): Promise<boolean> {
  const gone = [{ opacity: 0, scale: 0.9, translate: '0 10px' }]
  void playAnimation(content, gone, { durationMs: 120, curve: easeIn, staysAtEnd: true })
  return playAnimation(space, [{ height: '0px' }], { durationMs, curve: collapse, staysAtEnd: true })
}
