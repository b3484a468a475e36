import type { z } from 'zod'
import type { LearningTaskItem, LearningTaskStage } from '../../../protocol/learning/tasks.ts'
import type { Database } from '../../runtime/database.ts'
import type { LearningChanges } from '../changes.ts'
import { answerTo, type StoredTask, storeAnswer, storeTask } from '../store/tasks.ts'
import type { Asking, Question } from './ask_for.ts'

interface Surroundings {
  readonly db: () => Database
  readonly tell: LearningChanges['tell']
}

/** A task while it runs: every step is stored, and told to whoever looks. */
export class RunningTask {
  readonly abort = new AbortController()
  readonly #surroundings: Surroundings
  #task: StoredTask

  constructor(task: StoredTask, surroundings: Surroundings) {
    this.#task = task
    this.#surroundings = surroundings
    this.change({})
  }

  get now(): StoredTask {
    return this.#task
  }

  change(part: Partial<StoredTask>): void {
    this.#task = { ...this.#task, ...part }
    storeTask(this.#surroundings.db(), this.#task)
    this.#surroundings.tell(this.#task.notebookId, 'task', this.#task.unitId)
  }

  begin(stage: LearningTaskStage, totalCount = 0): void {
    this.#changeItem(stage, () => ({ stage, status: 'running', completedCount: 0, totalCount }))
  }

  count(stage: LearningTaskStage): void {
    this.#changeItem(stage, (item) => ({ ...item, completedCount: item.completedCount + 1 }))
  }

  end(stage: LearningTaskStage, status: 'completed' | 'skipped' = 'completed'): void {
    this.#changeItem(stage, (item) => ({ ...item, status, completedCount: item.totalCount }))
  }

  /** Answered once, it is never asked again by this task, also after a crash. */
  async ask<T extends z.ZodObject>(
    question: Question<T>,
    asking: Omit<Asking, 'signal'>,
    materialId?: string,
  ): Promise<z.infer<T>> {
    const { signal } = this.abort
    signal.throwIfAborted()
    const { db } = this.#surroundings
    // Whoever opens the browser doesn't wait for it.
    const { askFor, hashOf } = await import('./ask_for.ts')
    const hash = hashOf(question, asking.language)
    const known = question.form.input.safeParse(answerTo(db(), this.#task.id, hash))
    if (known.success) return known.data
    const answer = await askFor(question, { ...asking, signal })
    signal.throwIfAborted()
    storeAnswer(db(), this.#task.id, hash, { answer, materialId })
    return answer
  }

  #changeItem(stage: LearningTaskStage, change: (item: LearningTaskItem) => LearningTaskItem): void {
    this.abort.signal.throwIfAborted()
    this.change({ items: this.#task.items.map((item) => (item.stage === stage ? change(item) : item)) })
  }
}
