import {
  type DailyFlow,
  type DailyTask,
  DailyTaskAction,
  type StudyDuration,
} from '../../../protocol/learning/service.ts'
import type { ReadableDb } from '../../runtime/database.ts'
import { cardsToReview, placeOf } from '../judging/study_windows.ts'
import { type NotebookRow, notebookRows } from '../store/notebooks.ts'
import { bookOf, labelOf } from './book_label.ts'
import { goalOf } from './learning_map.ts'
import { windowToOpen } from './sections.ts'
import {
  allStudiedUnits,
  isDue,
  isPassed,
  nextDueMs,
  readStudy,
  type StudiedUnit,
  sectionOf,
} from './study_store.ts'

const minutesOf: Readonly<Record<StudyDuration, number>> = { short: 10, standard: 25, extended: 45 }
const taskMinutes = 5
const recallBlock = 9
/** From this priority on. */
const notDue = 2
const notBegun = 4
const notBegunBook = 5
/** The date of what has none. */
const farAway = Date.parse('2100-01-01')

interface Candidate {
  readonly notebook: NotebookRow
  readonly unit: StudiedUnit
  readonly kind: DailyTaskAction['tag']
  /** The lowest first. */
  readonly rank: readonly [priority: number, targetMs: number, slug: string]
  readonly capMinutes: number
}

/** What was wrong first, then what fades, what is under way, and the next new section of each notebook, begun ones first. */
export function dailyFlow(db: ReadableDb, duration: StudyDuration): DailyFlow {
  const now = Date.now()
  const budget = minutesOf[duration]
  const notebooks = notebookRows(db)
  const units = allStudiedUnits(db)
  const unitsByNotebook = Map.groupBy(units, ({ notebook_id }) => notebook_id)
  const candidates = notebooks.flatMap((notebook) =>
    candidatesOf(db, notebook, unitsByNotebook.get(notebook.id) ?? [], { budget, now }),
  )
  const chosen = Map.groupBy(choose(candidates.toSorted(byRank), budget), ({ notebook }) => notebook)
  const urgency = (notebook: NotebookRow) => {
    const priority = chosen.get(notebook)?.[0]?.rank[0] ?? notDue
    return priority < notDue || isBegun(unitsByNotebook.get(notebook.id) ?? [])
      ? Math.min(priority, notDue)
      : notBegun
  }
  return {
    duration,
    // What is due, or under way, would be out of sight behind the new sections of the notebooks before it.
    blocks: notebooks
      .filter((notebook) => chosen.has(notebook))
      .toSorted((one, other) => urgency(one) - urgency(other))
      .map((notebook) => ({
        notebookId: notebook.id,
        title: notebook.name,
        tasks: (chosen.get(notebook) ?? []).map((candidate) => taskOf(db, candidate)),
      })),
    validUntilMs: Math.min(midnightAfter(now), nextDueMs(units, now) ?? Number.POSITIVE_INFINITY),
  }
}

function candidatesOf(
  db: ReadableDb,
  notebook: NotebookRow,
  units: readonly StudiedUnit[],
  { budget, now }: { readonly budget: number; readonly now: number },
): Candidate[] {
  if (units.length === 0) return []
  const goal = goalOf(notebook)
  const isExam = goal.tag === 'examPrep'
  const targetMs = isExam && goal.targetDate !== undefined ? Date.parse(goal.targetDate) : farAway
  const capMinutes = (isExam ? goal.dailyBudgetMinutes : undefined) ?? budget
  const { slug } = labelOf(db, notebook)
  // One's own would find no room behind books that are only there.
  const firstPriority = bookOf(db, notebook.id) ? notBegunBook : notBegun
  return units.flatMap((unit, at): Candidate[] => {
    const candidate = (kind: Candidate['kind'], priority: number) => [
      { notebook, unit, kind, rank: [priority, targetMs, slug] as const, capMinutes },
    ]
    // After some days away more may have faded than one day has room for.
    if (isDue(unit, now)) return candidate('review', unit.progress === 'needsReview' ? 0 : 1)
    if (isPassed(unit)) return []
    if (unit.progress !== 'unstarted') return candidate('continue', notDue)
    const last = units[at - 1]
    const isNext = !last || isPassed(last)
    const priority = isBegun(units) ? notDue + 1 : firstPriority
    return isNext ? candidate('study', isExam ? notDue : priority) : []
  })
}

const isBegun = (units: readonly StudiedUnit[]) => units.some(({ progress }) => progress !== 'unstarted')

function byRank({ rank: one }: Candidate, { rank: other }: Candidate): number {
  return one[0] - other[0] || one[1] - other[1] || (one[2] < other[2] ? -1 : Number(one[2] > other[2]))
}

function choose(candidates: readonly Candidate[], budget: number): Candidate[] {
  const chosen: Candidate[] = []
  const given = new Map<NotebookRow, number>()
  for (const candidate of candidates) {
    if (budget < (chosen.length + 1) * taskMinutes) break
    const minutes = (given.get(candidate.notebook) ?? 0) + taskMinutes
    if (candidate.capMinutes < minutes) continue
    given.set(candidate.notebook, minutes)
    chosen.push(candidate)
  }
  return chosen
}

function taskOf(db: ReadableDb, { notebook, unit: { id: sectionId, title }, kind }: Candidate): DailyTask {
  const action = () => {
    const { content: section } = sectionOf(db, notebook.id, sectionId)
    // Damage may have taken the text of one that was begun.
    if (kind === 'study' || !section) return DailyTaskAction.of.study()
    const study = readStudy(db, section)
    return kind === 'continue'
      ? DailyTaskAction.of.continue({ windowIndex: windowToOpen(db, section, study) })
      : DailyTaskAction.of.review(
          placeOf(section, cardsToReview(section, study)[0] ?? `${section.id}/${recallBlock}`),
        )
  }
  return { sectionId, title, estimatedSeconds: taskMinutes * 60, action: action() }
}

function midnightAfter(ms: number): number {
  const day = new Date(ms)
  return new Date(day.getFullYear(), day.getMonth(), day.getDate() + 1).getTime()
}
