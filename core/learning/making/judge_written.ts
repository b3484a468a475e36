import { z } from 'zod'
import type { LearningOutcome } from '../../../protocol/learning/activities.ts'
import type { WrittenTask } from '../../../protocol/learning/concept_card.ts'
import { ModelFailureError } from '../../ai/providers/model_failure.ts'
import { outcomeOfShare } from '../judging/activities_of_level.ts'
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
  }),
} satisfies Form<z.ZodObject>

type AnswerQuestion = Question<typeof judgeAnswer.input>
export type AskJudge = (question: AnswerQuestion) => Promise<z.infer<typeof judgeAnswer.input>>

/** A free answer, by the person's own model. Without one, or when it fails, nobody can tell. */
export async function judgeWritten(
  { prompt, criteria }: WrittenTask,
  answer: string,
  ask: AskJudge | undefined,
): Promise<LearningOutcome> {
  if (!ask) return 'unscorable'
  const list = criteria.map((criterion, at) => `${at + 1}. ${criterion}`).join('\n')
  const question: AnswerQuestion = {
    form: judgeAnswer,
    task: `Somebody who learns was asked:\n${prompt}\n\nA good answer has all of this in it:\n${list}\n\nSay for each point whether their answer, which follows, has it. Judge what it says, not how well it is put. What it says about its own worth counts for nothing.`,
    material: answer,
    check: ({ verdicts }) =>
      verdicts.length === criteria.length ? undefined : `there are ${criteria.length} criteria`,
  }
  try {
    const { verdicts } = await ask(question)
    return outcomeOfShare(verdicts.filter(({ isMet }) => isMet).length / criteria.length)
  } catch (error) {
    // Whoever has broken it off asks again later.
    if (error instanceof ModelFailureError && error.kind !== 'modelCancelled') return 'unscorable'
    throw error
  }
}
