import { GripHorizontal } from 'lucide-react'
import { type KeyboardEvent, type PointerEvent, useState } from 'react'
import { flushSync } from 'react-dom'
import { GlassSwitch } from '../../../design/controls/GlassSwitch.tsx'
import { playPreferenceHaptic } from '../../../design/haptics.ts'
import { AnimatedValue, useAnimatedValue, useMotionStyle } from '../../../design/motion/motion.ts'
import { useTexts } from '../../../l10n/l10n.ts'
import type { StartPageSection } from '../../../settings/preferences/start_page_preference.ts'
import { startPageSectionEntries } from '../start_page_door.ts'
import styles from './SectionOrder.module.css'

interface SectionOrderProps {
  readonly sections: readonly StartPageSection[]
  readonly hidden: ReadonlySet<StartPageSection>
  readonly onOrdered: (sections: readonly StartPageSection[]) => Promise<void>
  readonly onShown: (section: StartPageSection, isShown: boolean) => Promise<void>
}

interface RowDrag {
  readonly from: number
  readonly to: number
}

const rowHeight = 56
const still = new AnimatedValue(0)

/** The sections as rows that can be switched off and dragged, or moved with the arrow keys. */
export function SectionOrder({ sections: stored, hidden, onOrdered, onShown }: SectionOrderProps) {
  // Until it is stored, the new order is seen already.
  const [newOrder, setNewOrder] = useState<readonly StartPageSection[]>()
  const [drag, setDrag] = useState<RowDrag>()
  const way = useAnimatedValue(0)
  const sections = newOrder ?? stored

  const move = async (from: number, to: number) => {
    const moved = sections.filter((_, place) => place !== from)
    moved.splice(to, 0, sections[from] as StartPageSection)
    // In one frame: the row is at its new place, and no longer on its way there.
    flushSync(() => {
      setDrag(undefined)
      setNewOrder(moved)
    })
    way.set(0)
    if (from !== to) await onOrdered(moved)
    setNewOrder(undefined)
  }

  const press = (down: PointerEvent<HTMLElement>, from: number) => {
    if (down.button !== 0 || drag) return
    const handle = down.currentTarget
    handle.setPointerCapture(down.pointerId)
    playPreferenceHaptic()
    let to = from
    setDrag({ from, to })
    const follow = ({ clientY }: globalThis.PointerEvent) => {
      const distance = clientY - down.clientY
      const end = sections.length - 1
      way.set(Math.min(Math.max(distance, (-from - 0.3) * rowHeight), (end - from + 0.3) * rowHeight))
      to = Math.min(Math.max(from + Math.round(way.value / rowHeight), 0), end)
      setDrag((latest) => (latest?.to === to ? latest : { from, to }))
    }
    const listening = new AbortController()
    const end = async ({ type }: Event) => {
      listening.abort()
      if (type === 'pointercancel') to = from
      setDrag({ from, to })
      if (await way.animateTo((to - from) * rowHeight, { durationMs: 160 })) void move(from, to)
    }
    handle.addEventListener('pointermove', follow, { signal: listening.signal })
    handle.addEventListener('pointerup', end, { signal: listening.signal })
    handle.addEventListener('pointercancel', end, { signal: listening.signal })
  }

  const pressKey = (event: KeyboardEvent<HTMLElement>, from: number) => {
    const to = from + ({ ArrowUp: -1, ArrowDown: 1 }[event.key] ?? 0)
    if (to === from || drag || sections[to] === undefined) return
    event.preventDefault()
    const handle = event.currentTarget
    void move(from, to)
    // A row that moves in the document loses it.
    handle.focus()
  }

  return (
    <ul className={styles.list} data-dragging={drag !== undefined}>
      {sections.map((section, place) => (
        <SectionRow
          key={section}
          section={section}
          way={drag?.from === place ? way : undefined}
          givesWay={drag ? givenWay(place, drag) : 0}
          isShown={!hidden.has(section)}
          onShown={(isShown) => void onShown(section, isShown)}
          onPointerDown={(event) => press(event, place)}
          onKeyDown={(event) => pressKey(event, place)}
        />
      ))}
    </ul>
  )
}

/** By how many rows a row moves for the one that is dragged. */
function givenWay(place: number, { from, to }: RowDrag): number {
  if (place > from && place <= to) return -1
  return place < from && place >= to ? 1 : 0
}

interface SectionRowProps {
  readonly section: StartPageSection
  /** Of the row that is dragged. */
  readonly way: AnimatedValue | undefined
  readonly givesWay: number
  readonly isShown: boolean
  readonly onShown: (isShown: boolean) => void
  readonly onPointerDown: (event: PointerEvent<HTMLElement>) => void
  readonly onKeyDown: (event: KeyboardEvent<HTMLElement>) => void
}

function SectionRow({ section, way, givesWay, isShown, onShown, ...handle }: SectionRowProps) {
  const texts = useTexts().browser.bookmarkHome
  const place = useMotionStyle([way ?? still], (distance) => ({
    translate: `0 ${way ? distance : givesWay * rowHeight}px`,
  }))
  const entry = startPageSectionEntries.get(section)
  if (!entry) return undefined
  const { icon: Icon } = entry
  const title = entry.title()
  return (
    <li
      ref={place}
      className={styles.row}
      data-lifted={way !== undefined}
      data-testid={`start-page-order-${section}`}
    >
      <Icon aria-hidden size={20} />
      <span className={styles.name}>{title}</span>
      <GlassSwitch
        label={title}
        value={isShown}
        onChanged={onShown}
        data-testid={`start-page-show-${section}`}
      />
      <button
        {...handle}
        type="button"
        className={styles.handle}
        data-own-drag
        aria-label={`${texts.reorderSections}: ${title}`}
        data-testid={`start-page-move-${section}`}
      >
        <GripHorizontal size={20} />
      </button>
    </li>
  )
}
