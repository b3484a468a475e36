import { followLearning, type LearningChange } from '../../protocol/learning/notebooks.ts'
import type { Core } from '../runtime/core.ts'

/** Whoever shows something of a notebook hears that it must be read again. */
export class LearningChanges {
  readonly #listeners = new Set<(change: LearningChange) => void>()

  constructor({ answerStream }: Pick<Core, 'answerStream'>) {
    answerStream(followLearning, (_, { item }) => {
      this.#listeners.add(item)
      return () => this.#listeners.delete(item)
    })
  }

  readonly tell = (notebookId: string, part: LearningChange['part'], unitId?: string): void => {
    for (const hear of this.#listeners) hear({ notebookId, part, unitId })
  }
}
