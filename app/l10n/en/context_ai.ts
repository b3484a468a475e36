import type { Argument } from '../forms.ts'
import type { Texts } from '../zh.ts'

export const contextAi: Texts['contextAi'] = {
  askAi: 'Ask AI',
  explainConcept: 'Explain',
  askHint: 'Ask about selection...',
  missingContextHint: 'Open a notebook or learning unit first',
  send: 'Send',
  explaining: 'Thinking...',
  replying: 'Replying...',
  replyInterrupted: 'Interrupted. Try again.',
  explainSelection: ({ selection }: { selection: Argument }) => `Explain "${selection}"`,
}
