import { type RefObject, useLayoutEffect, useRef } from 'react'
import { AnimatedValue, PhysicalSpring, writeStyle } from '../../../design/motion/motion.ts'
import { conversationPlaces } from './conversation_places.ts'
import type { GrowingEnd } from './growing_end.ts'

/** Where a question leaves from: the composer, as it stood when it was sent. */
export type SentFrom = RefObject<DOMRect | undefined>

interface ConversationScroll {
  readonly threadId: string
  readonly scroller: RefObject<HTMLDivElement | null>
  readonly end: RefObject<GrowingEnd | undefined>
  /** Moves the rows while they find their new place. */
  readonly shift: AnimatedValue
  /** A run, and the question that it answers. */
  readonly held: { readonly runId: string; readonly questionId: string } | undefined
  readonly sentFrom: SentFrom
}

/** Keeps the reader's place: it moves only when a question is asked, and then to that question. */
export function useConversationScroll({
  threadId,
  scroller,
  end,
  shift,
  held,
  sentFrom,
}: ConversationScroll): void {
  const isOpened = useRef(false)
  const heldRunId = held?.runId
  const questionId = held?.questionId

  useLayoutEffect(() => {
    const box = scroller.current
    if (!box) return
    const question = questionId === undefined ? undefined : rowOf(box, questionId)
    const from = sentFrom.current
    sentFrom.current = undefined
    const isNew = isOpened.current || from !== undefined
    isOpened.current = true
    if (!isNew) {
      // Formulas and pictures may still grow.
      const hasPlace = findPlace(box, threadId, heldRunId, question)
      if (!hasPlace || conversationPlaces.isFollowed(threadId)) return end.current?.follow()
      return end.current?.leave()
    }
    if (!question) return
    const before = box.scrollTop
    box.scrollTop = topOf(box, question)
    end.current?.leave()
    shift.set(box.scrollTop - before)
    void shift.springTo(0, { bounce: 0, durationMs: 450, restDistance: 0.5 })
    if (from) flyIn(question, from, shift)
  }, [threadId, heldRunId, questionId, scroller, end, shift, sentFrom])

  useLayoutEffect(() => {
    const box = scroller.current
    return () => {
      const isFollowed = end.current?.isFollowed ?? false
      if (box) conversationPlaces.remember(threadId, box, { heldRunId, isFollowed })
    }
  }, [threadId, heldRunId, scroller, end])
}

/** What was read before the first row pushes nothing down. */
export function useEarlierRows(
  scroller: RefObject<HTMLDivElement | null>,
  firstKey: string | undefined,
  end: ConversationScroll['end'],
): void {
  const first = useRef<{ readonly row: HTMLElement; readonly top: number }>(undefined)
  useLayoutEffect(() => {
    const box = scroller.current
    const row = firstKey === undefined ? undefined : box && rowOf(box, firstKey)
    if (!box || !row) return
    const added = first.current?.row.isConnected ? first.current.row.offsetTop - first.current.top : 0
    first.current = { row, top: row.offsetTop }
    box.scrollTop += added
    end.current?.settle()
  }, [scroller, firstKey, end])
}

function rowOf(box: HTMLElement, key: string): HTMLElement | undefined {
  return box.querySelector<HTMLElement>(`[data-row="${CSS.escape(key)}"]`) ?? undefined
}

/** As `--held-share` says to the room below the row. */
const heldShare = 0.4

/** How far to scroll for the row to stand below the header; of a high one, only its end: the answer needs room. */
function topOf(box: HTMLElement, row: HTMLElement): number {
  const { paddingTop, paddingBottom } = getComputedStyle(row.parentElement ?? box)
  const [above, below] = [Number.parseFloat(paddingTop), Number.parseFloat(paddingBottom)]
  const held = (box.clientHeight - above - below) * heldShare
  return row.offsetTop - above + Math.max(0, row.offsetHeight - held)
}

/** Where the reader was; in an answer that grows, at its question; else nowhere. */
function findPlace(
  box: HTMLElement,
  threadId: string,
  heldRunId: string | undefined,
  question: HTMLElement | undefined,
): boolean {
  const place = conversationPlaces.of(threadId)
  const row = place?.rowKey === undefined ? undefined : rowOf(box, place.rowKey)
  if (place && row && place.heldRunId === heldRunId) {
    box.scrollTop = row.offsetTop - place.offset
    return true
  }
  if (question) box.scrollTop = topOf(box, question)
  return question !== undefined
}

/** The question leaves the composer and settles in its place. */
function flyIn(row: HTMLElement, from: DOMRect, shift: AnimatedValue): void {
  const bubble = row.querySelector<HTMLElement>('[data-bubble]')
  if (!bubble) return
  const rest = bubble.getBoundingClientRect()
  const x = from.x + from.width / 2 - (rest.x + rest.width / 2)
  // Where the rows are now is not where they will be.
  const y = from.y + from.height / 2 - (rest.y - shift.value + rest.height / 2)
  const flight = new AnimatedValue(0)
  const draw = () => {
    const left = 1 - flight.value
    const isThere = left === 0 && shift.value === 0
    writeStyle(bubble, { translate: isThere ? '' : `${x * left}px ${y * left - shift.value}px` })
  }
  const endings = [flight.subscribe(draw), shift.subscribe(draw)]
  const spring = new PhysicalSpring({ mass: 1, stiffness: 400, damping: 30, start: 0, end: 1, rest: 0.001 })
  flight.follow(spring, () => {
    for (const end of endings) end()
    writeStyle(bubble, { translate: '' })
  })
  draw()
}
