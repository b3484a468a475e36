import { useAtomValue } from 'jotai'
import type { AgentQuestion } from '../../../../protocol/agent_questions.ts'
import { agentQuestionsProvider } from './agent_questions.ts'
import { QuestionCard } from './QuestionCard.tsx'

/** What a step of a conversation waits for. */
export function useStepQuestions(toolCallId: string): readonly AgentQuestion[] {
  return useAtomValue(agentQuestionsProvider).filter((question) => question.toolCallId === toolCallId)
}

/** Stands under the step. */
export function StepQuestions({ toolCallId }: { readonly toolCallId: string }) {
  return useStepQuestions(toolCallId).map((question) => (
    <QuestionCard key={question.id} question={question} />
  ))
}
