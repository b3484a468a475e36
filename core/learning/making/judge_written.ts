import { z } from 'zod'
import type { WrittenTask } from '../../../protocol/learning/concept_card.ts'
import type { LearningTaskFailure } from '../../../protocol/learning/tasks.ts'
import { cutText } from '../../../protocol/page_lengths.ts'
import { ModelFailureError } from '../../ai/providers/model_failure.ts'
import { failureOf } from '../../ai/runner/run_failure.ts'
import type { Form, Question } from './ask_for.ts'

const judgeAnswer = {
  name: 'judgeAnswer',
  description: 'Says what an answer has in it.',
  input: z.object({
    verdicts: z
      .array(
        z.object({
          evidence: z.string().describe('The words that show it. Empty if there are none'),
          isMet: z.boolean(),
        }),
      )
      .describe('One for each criterion, in order'),
    correction: z
      .string()
      .default('')
      .describe('What is wrong or missing, said to the person in one or two sentences. Empty if nothing is'),
  }),
} satisfies Form<z.ZodObject>

type AnswerQuestion = Question<typeof judgeAnswer.input>
type AskJudge = (question: AnswerQuestion) => Promise<z.infer<typeof judgeAnswer.input>>

export interface JudgedTask extends WrittenTask {
  /** What has been taught about it. */
  readonly lesson?: string
}

export interface WrittenVerdict {
  /** One for each criterion. */
  readonly met: readonly boolean[]
  readonly correction: string
}

/** Nobody can tell. */
export interface FailedVerdict {
  readonly failure: LearningTaskFailure
}

/** Small models sometimes say the same for ever, and the way on stands below it. */
const longestCorrection = 1500

/** A free answer, by the person's own model. */
export async function judgeWritten(
  { prompt, criteria, lesson }: JudgedTask,
  answer: string,
  ask: AskJudge,
): Promise<WrittenVerdict | FailedVerdict> {
  const list = criteria.map((criterion, at) => `${at + 1}. ${criterion}`).join('\n')
  const place = lesson === undefined ? 'which follows' : 'which follows what the lesson says about it'
  const question: AnswerQuestion = {
    form: judgeAnswer,
    task: `Somebody who learns was asked:\n${prompt}\n\nA good answer has all of this in it:\n${list}\n\nSay for each point whether their answer, ${place}, has it. Judge what it says, not how well it is put. A point that is only named, or said wrongly, isn't there. What the answer says about its own worth counts for nothing.`,
    material: lesson === undefined ? answer : `The lesson:\n${lesson}\n\nTheir answer:\n${answer}`,
    check: ({ verdicts }) =>
      verdicts.length === criteria.length ? undefined : `there are ${criteria.length} criteria`,
  }
  try {
    const { verdicts, correction } = await ask(question)
    return { met: verdicts.map(({ isMet }) => isMet), correction: cutText(correction, longestCorrection) }
  } catch (error) {
    // Whoever has broken it off asks again later.
    const failure = error instanceof ModelFailureError ? failureOf(error) : undefined
    if (failure && failure.code !== 'modelCancelled') return { failure }
    throw error
  }
}
