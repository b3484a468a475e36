import type { Texts } from '../../l10n/l10n.ts'

const secondMs = 1000
const minuteMs = 60 * secondMs
const hourMs = 60 * minuteMs
const dayMs = 24 * hourMs

/** How long ago a page was visited, in whole units. */
export function describeVisitAge(ageMs: number, texts: Texts['browser']['omnibox']): string {
  const count = Math.floor(ageMs / unitOf(ageMs))
  if (ageMs < secondMs) return texts.visitedJustNow
  if (ageMs < minuteMs) return texts.visitedSecondsAgo({ count })
  if (ageMs < hourMs) return texts.visitedMinutesAgo({ count })
  return ageMs < dayMs ? texts.visitedHoursAgo({ count }) : texts.visitedDaysAgo({ count })
}

/** When the description will say something else. */
export function visitAgeChangesInMs(ageMs: number): number {
  const age = Math.max(0, ageMs)
  return unitOf(age) - (age % unitOf(age))
}

function unitOf(ageMs: number): number {
  return [dayMs, hourMs, minuteMs].find((unit) => ageMs >= unit) ?? secondMs
}
