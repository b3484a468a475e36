import type { LearningTaskItem, LearningTaskStage } from '../../../protocol/learning/tasks.ts'

/** In parts of the whole time that they take, as far as anybody can tell. */
const weights: Partial<Record<LearningTaskStage, number>> = { map: 12, kst: 3, title: 3, guidedReading: 3 }

export const pathStages = ['ingestion', 'retrieval', 'map', 'kst', 'curriculum', 'title'] as const
export const unitStages = [
  'guidedReading',
  'flashcards',
  'discriminationDrills',
  'procedureScaffolds',
  'capstone',
  'transferProbe',
] as const

export function pendingItems(stages: readonly LearningTaskStage[]): LearningTaskItem[] {
  return stages.map((stage) => ({ stage, status: 'pending', completedCount: 0, totalCount: 0 }))
}

/** In percent. */
export function progressOf(items: readonly LearningTaskItem[]): number {
  let whole = 0
  let done = 0
  for (const { stage, status, completedCount, totalCount } of items) {
    const weight = weights[stage] ?? 1
    whole += weight
    if (status === 'completed' || status === 'skipped') done += weight
    else if (totalCount > 0) done += weight * Math.min(1, completedCount / totalCount)
  }
  return whole === 0 ? 0 : Math.floor((100 * done) / whole)
}
