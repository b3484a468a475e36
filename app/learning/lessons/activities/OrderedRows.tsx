import { Menu } from 'lucide-react'
import { type KeyboardEvent, type PointerEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { LearningActivityOption } from '../../../../protocol/learning/activities.ts'
import { playPreferenceHaptic } from '../../../design/haptics.ts'
import { MarkdownTextView } from '../../../design/markdown/MarkdownTextView.tsx'
import { AnimatedValue, useAnimatedValue, useMotionStyle } from '../../../design/motion/motion.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import styles from './OrderedRows.module.css'
import { PartMark } from './PartMark.tsx'
import { type RowPlaces, rowPlaces } from './row_places.ts'

interface OrderedRowsProps {
  readonly items: readonly LearningActivityOption[]
  /** Hears the ids in their new order. Without it the order is final. */
  readonly onOrdered: ((ids: readonly string[]) => void) | undefined
  /** Place by place, once the order was judged. */
  readonly rightPlaces: readonly boolean[]
}

interface RowDrag {
  readonly from: number
  readonly to: number
  readonly places: RowPlaces
}

const still = new AnimatedValue(0)

/** Rows to be dragged by their handle, or moved with the arrow keys. */
export function OrderedRows({ items, onOrdered, rightPlaces }: OrderedRowsProps) {
  const list = useRef<HTMLOListElement>(null)
  const [drag, setDrag] = useState<RowDrag>()
  const way = useAnimatedValue(0)

  const move = (from: number, to: number) => {
    const ids = items.map(({ id }) => id)
    const [moved = ''] = ids.splice(from, 1)
    ids.splice(to, 0, moved)
    // In one frame: the row is at its new place, and no longer on its way there.
    flushSync(() => {
      setDrag(undefined)
      if (from !== to) onOrdered?.(ids)
    })
    way.set(0)
  }

  const press = (down: PointerEvent<HTMLElement>, from: number) => {
    if (down.button !== 0 || drag || !list.current) return
    const handle = down.currentTarget
    handle.setPointerCapture(down.pointerId)
    playPreferenceHaptic()
    const places = rowPlaces(Array.from(list.current.children, (row) => row.getBoundingClientRect()))
    let to = from
    setDrag({ from, to, places })
    const follow = ({ clientY }: globalThis.PointerEvent) => {
      way.set(places.within(from, clientY - down.clientY))
      to = places.placeAt(from, way.value)
      setDrag((latest) => (latest?.to === to ? latest : { from, to, places }))
    }
    const listening = new AbortController()
    const end = async ({ type }: Event) => {
      listening.abort()
      if (type === 'pointercancel') to = from
      setDrag({ from, to, places })
      if (await way.animateTo(places.wayOf(from, to), { durationMs: 160 })) move(from, to)
    }
    handle.addEventListener('pointermove', follow, { signal: listening.signal })
    handle.addEventListener('pointerup', end, { signal: listening.signal })
    handle.addEventListener('pointercancel', end, { signal: listening.signal })
  }

  const pressKey = (event: KeyboardEvent<HTMLElement>, from: number) => {
    const to = from + ({ ArrowUp: -1, ArrowDown: 1 }[event.key] ?? 0)
    if (to === from) return
    event.preventDefault()
    if (drag || !items[to]) return
    const handle = event.currentTarget
    move(from, to)
    // A row that moves in the document loses it.
    handle.focus()
  }

  return (
    <ol ref={list} className={styles.rows} data-dragging={drag !== undefined || undefined}>
      {items.map((item, place) => (
        <Row
          key={item.id}
          item={item}
          number={place + 1}
          isRight={rightPlaces[place]}
          way={drag?.from === place ? way : undefined}
          givenWay={drag ? drag.places.givenWay(place, drag) : 0}
          handle={
            onOrdered && {
              onPointerDown: (event) => press(event, place),
              onKeyDown: (event) => pressKey(event, place),
            }
          }
        />
      ))}
    </ol>
  )
}

interface RowProps {
  readonly item: LearningActivityOption
  readonly number: number
  readonly isRight: boolean | undefined
  /** Of the row that is dragged. */
  readonly way: AnimatedValue | undefined
  /** By how many pixels this one moves for it. */
  readonly givenWay: number
  readonly handle:
    | {
        readonly onPointerDown: (event: PointerEvent<HTMLElement>) => void
        readonly onKeyDown: (event: KeyboardEvent<HTMLElement>) => void
      }
    | undefined
}

function Row({ item: { text }, number, isRight, way, givenWay, handle }: RowProps) {
  const texts = useTexts().unitStudy
  const place = useMotionStyle([way ?? still], (distance) => ({
    translate: `0 ${way ? distance : givenWay}px`,
  }))
  return (
    <li ref={place} className={styles.row} data-lifted={way !== undefined || undefined}>
      <span className={styles.number}>{number}</span>
      <div className={styles.text}>
        <MarkdownTextView text={text} fontSize={16} />
      </div>
      <PartMark isRight={isRight} />
      {handle && (
        <button
          {...handle}
          type="button"
          className={styles.handle}
          data-own-drag
          aria-label={texts.moveItem({ number })}
          data-testid={`activity-move-${number - 1}`}
        >
          <Menu aria-hidden size={20} />
        </button>
      )}
    </li>
  )
}
