import type { AskCore } from './core_questions.ts'

/** What a server said to a form: a page that nobody may ask for once more, as that would send the form again. */
export interface KeptAnswer {
  /** Without a fragment. */
  readonly url: string
  readonly status: number
  readonly headers: readonly { readonly name: string; readonly value: string }[]
  readonly text: string
}

/** A step of a tab's history. */
interface TabStep {
  readonly tabId: string
  readonly place: number
}

export interface AnswerQuestions {
  read(step: TabStep): KeptAnswer | undefined
  /** Without an answer nothing is kept of the step any more. */
  store(step: TabStep & { readonly answer: KeptAnswer | undefined }): void
}

export type AskAnswers = AskCore<AnswerQuestions>
