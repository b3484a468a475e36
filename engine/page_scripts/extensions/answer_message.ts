import type { LinkAnswer } from '../../../protocol/extension_link.ts'
import type { OwnEvent } from './event.ts'

/** Tells the listeners of a message. True when one of them will answer later. */
export function answerMessage(
  event: OwnEvent,
  message: unknown,
  sender: unknown,
  respond: (answer: LinkAnswer) => void,
): boolean {
  const give = (value?: unknown) => respond({ value })
  let isAnswered = false
  const answers = event.tell(message, sender, (value?: unknown) => {
    isAnswered = true
    give(value)
  })
  const promised = answers.find((answer) => answer instanceof Promise) as Promise<unknown> | undefined
  promised?.then(give, (error: unknown) => respond({ error: String((error as Error)?.message ?? error) }))
  return isAnswered || promised !== undefined || answers.includes(true)
}
