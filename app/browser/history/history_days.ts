import type { BrowserHistoryEntry } from './history_list.ts'

/** The visits of one address on one day, the newest first. */
export interface HistoryVisitGroup {
  readonly newest: BrowserHistoryEntry
  readonly entries: readonly BrowserHistoryEntry[]
}

export interface HistoryDaySection {
  /** The local midnight at which it begins. */
  readonly day: Date
  readonly groups: readonly HistoryVisitGroup[]
}

export function groupHistoryByDay(entries: readonly BrowserHistoryEntry[]): HistoryDaySection[] {
  const newestFirst = entries.toSorted((one, other) => other.visitedAtMs - one.visitedAtMs)
  const byDay = Map.groupBy(newestFirst, ({ visitedAtMs }) => startOfDay(new Date(visitedAtMs)).getTime())
  return [...byDay].map(([day, ofDay]) => ({
    day: new Date(day),
    groups: [...Map.groupBy(ofDay, ({ url }) => url).values()].flatMap((visits) =>
      visits[0] ? [{ newest: visits[0], entries: visits }] : [],
    ),
  }))
}

/** By the calendar: some days have 23 hours, some 25. */
export function startOfDay(time: Date, daysLater = 0): Date {
  return new Date(time.getFullYear(), time.getMonth(), time.getDate() + daysLater)
}
