import type { SectionWindow } from '../../../protocol/learning/service.ts'

/** The card to begin with: the one that was asked for, the one that was left half done, or the first that isn't done. */
export function firstCard(
  { items, completedBlocks, sessions, results }: WhatWasDone,
  wanted = lastHalfDone({ items, sessions, results }),
): number {
  const asked = items.findIndex(({ id }) => id === wanted)
  if (asked >= 0) return asked
  return Math.max(
    0,
    items.findIndex(({ id }) => !completedBlocks.includes(id)),
  )
}

/** Whether somebody comes to it only to go through it again. */
export function isWhole({
  items,
  completedBlocks,
}: Pick<SectionWindow, 'items' | 'completedBlocks'>): boolean {
  return items.every(({ id }) => completedBlocks.includes(id))
}

/** Behind the last card of a window. None where the section ends. What was left out before comes before the end. */
export function nextWindow(
  { index, count, openWindows }: Pick<SectionWindow, 'index' | 'count' | 'openWindows'>,
  wasWhole: boolean,
): number | undefined {
  if (wasWhole && index + 1 < count) return index + 1
  return openWindows.find((at) => at > index) ?? openWindows.find((at) => at < index)
}

type WhatWasDone = Pick<SectionWindow, 'items' | 'completedBlocks' | 'sessions' | 'results'>

function lastHalfDone({ items, sessions, results }: Omit<WhatWasDone, 'completedBlocks'>) {
  const judged = new Set(results.map(({ submissionId }) => submissionId))
  const isHere = new Set(items.map(({ id }) => id))
  return sessions.findLast(
    ({ blockId, submission }) => isHere.has(blockId) && !(submission && judged.has(submission.submissionId)),
  )?.blockId
}
