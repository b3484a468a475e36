import { AgentFailureCode } from '../errors.ts'
import { enumeration, int32, list, optional, record, text, type ValueOf } from '../wire/wire.ts'

export const LearningTaskStatus = enumeration('LearningTaskStatus', [
  'queued',
  'running',
  'completed',
  'failed',
  'cancelled',
])
export type LearningTaskStatus = ValueOf<typeof LearningTaskStatus>

export const LearningTaskStage = enumeration('LearningTaskStage', [
  'ingestion',
  'retrieval',
  'map',
  'kst',
  'curriculum',
  'title',
  'guidedReading',
  'flashcards',
  'discriminationDrills',
  'procedureScaffolds',
  'capstone',
  'transferProbe',
  'feedback',
  'sensorCorrection',
])
export type LearningTaskStage = ValueOf<typeof LearningTaskStage>

export const LearningTaskItemStatus = enumeration('LearningTaskItemStatus', [
  'pending',
  'running',
  'completed',
  'skipped',
  'failed',
])
export type LearningTaskItemStatus = ValueOf<typeof LearningTaskItemStatus>

export const LearningTaskItem = record('LearningTaskItem', {
  stage: LearningTaskStage,
  status: LearningTaskItemStatus,
  completedCount: int32,
  /** 0 where there is nothing to count. */
  totalCount: int32,
})
export type LearningTaskItem = ValueOf<typeof LearningTaskItem>

/** What went wrong with the model. `errors.conversation.execution` has words for each code. */
export const LearningTaskFailure = record('LearningTaskFailure', { code: AgentFailureCode, message: text })
export type LearningTaskFailure = ValueOf<typeof LearningTaskFailure>

/** Work that goes on while nobody looks: a path that is being made, or the content of a level. */
export const LearningTask = record('LearningTask', {
  id: text,
  status: LearningTaskStatus,
  currentStage: optional(LearningTaskStage),
  /** In percent. */
  progress: int32,
  items: list(LearningTaskItem),
  failure: optional(LearningTaskFailure),
})
export type LearningTask = ValueOf<typeof LearningTask>

export const isTaskUnderWay = ({ status }: Pick<LearningTask, 'status'>) =>
  status === 'queued' || status === 'running'
