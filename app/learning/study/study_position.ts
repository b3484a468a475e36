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

type WhatWasDone = Pick<SectionWindow, 'items' | 'completedBlocks' | 'sessions' | 'results'>

function lastHalfDone({ items, sessions, results }: Omit<WhatWasDone, 'completedBlocks'>) {
  const judged = new Set(results.map(({ submissionId }) => submissionId))
  const isHere = new Set(items.map(({ id }) => id))
  return sessions.findLast(
    ({ blockId, submission }) => isHere.has(blockId) && !(submission && judged.has(submission.submissionId)),
  )?.blockId
}
