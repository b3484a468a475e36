import { useAtomValue } from 'jotai'
import { type RefObject, useLayoutEffect } from 'react'
import type { AnimatedValue } from '../../../design/motion/motion.ts'
import { seenQuestionsProvider } from '../../agent/questions/agent_questions.ts'
import type { GrowingEnd } from './growing_end.ts'

interface QuestionInSight {
  readonly scroller: RefObject<HTMLDivElement | null>
  readonly end: RefObject<GrowingEnd | undefined>
  readonly shift: AnimatedValue
}

/** What waits for an answer comes into sight with its buttons, and stays there until the person turns away. */
export function useQuestionInSight({ scroller, end, shift }: QuestionInSight): void {
  const questionIds = [...useAtomValue(seenQuestionsProvider).keys()].join()
  useLayoutEffect(() => {
    const box = scroller.current
    const column = box?.firstElementChild
    const card = box?.querySelector('[data-question]')
    if (!questionIds || !box || !column || !card) return
    const show = () => {
      const by = distanceInto(box, column, card.getBoundingClientRect(), shift.value)
      const before = box.scrollTop
      box.scrollTop += by
      const moved = box.scrollTop - before
      if (moved === 0) return
      end.current?.leave()
      shift.set(shift.value + moved)
      void shift.springTo(0, { bounce: 0, durationMs: 450, restDistance: 0.5 })
    }
    // The steps above it may still unfold.
    const growing = new ResizeObserver(show)
    growing.observe(column)
    growing.observe(box)
    const stop = () => growing.disconnect()
    for (const event of turningAway) box.addEventListener(event, stop, { once: true, passive: true })
    return () => {
      stop()
      for (const event of turningAway) box.removeEventListener(event, stop)
    }
  }, [questionIds, scroller, end, shift])
}

const turningAway = ['wheel', 'pointerdown', 'touchmove', 'keydown'] as const

/** How far to scroll for it to stand between header and composer; of a high one, its end. */
function distanceInto(box: Element, column: Element, card: DOMRect, shifted: number): number {
  const { top, bottom } = box.getBoundingClientRect()
  const { paddingTop, paddingBottom } = getComputedStyle(column)
  const below = card.bottom - shifted - (bottom - Number.parseFloat(paddingBottom))
  const above = card.top - shifted - (top + Number.parseFloat(paddingTop))
  // Up only as far as its end stays in sight.
  return below > 0 ? below : Math.max(Math.min(above, 0), below)
}
