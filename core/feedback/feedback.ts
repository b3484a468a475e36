import { createHmac } from 'node:crypto'
import {
  createFeedbackSession,
  getFeedback,
  listFeedback,
  listFeedbackMessages,
  markFeedbackRead,
  sendFeedbackMessage,
  submitFeedback,
} from '../../protocol/feedback.ts'
import { Handle } from '../../protocol/wire/wire.ts'
import type { Core } from '../runtime/core.ts'
import { readItem, readList, readMessage, readMessages } from './answers_of_service.ts'
import { askService } from './feedback_service.ts'

export function answerFeedback(core: Core): void {
  const { answer } = core
  const ask = (path: string, sent?: object) => {
    const service = core.options.feedbackService
    return askService(service?.address, path, { key: keyFor(core, service?.name ?? ''), sent })
  }
  answer(createFeedbackSession, () => Handle.standing('FeedbackSession'))
  answer(listFeedback, async ({ page, pageSize }) =>
    readList(await ask(`feedback?page=${page}&pageSize=${pageSize}`)),
  )
  answer(submitFeedback, async ({ category, title, content, platform, version }) => {
    const accountId = core.options.feedbackService?.isHere ? core.account.session.accountId : undefined
    // Whoever looks into it must know the real system.
    const system = platform && process.platform
    return readItem(await ask('feedback', { category, title, content, version, platform: system, accountId }))
  })
  answer(getFeedback, async ({ feedbackId }) => readItem(await ask(`feedback/${feedbackId}`)))
  answer(markFeedbackRead, async ({ feedbackId }) => readItem(await ask(`feedback/${feedbackId}/read`, {})))
  answer(listFeedbackMessages, async ({ feedbackId, before }) =>
    readMessages(
      await ask(`feedback/${feedbackId}/messages${before === undefined ? '' : `?before=${before}`}`),
    ),
  )
  answer(sendFeedbackMessage, async ({ feedbackId, body }) =>
    readMessage(await ask(`feedback/${feedbackId}/messages`, { body })),
  )
}

/**
 * By it a service knows whose feedback it is. Each has its own, so that none can ask another one for it; and so has each
 * account, so that nobody reads what others have written on this computer.
 */
function keyFor(core: Core, service: string): string {
  const account = core.account.session.current()
  const owner = account ? `${service} ${account.service} ${account.accountId}` : service
  const db = core.db()
  const secret = crypto.getRandomValues(new Uint8Array(32)).toHex()
  db.run("INSERT OR IGNORE INTO installation (name, value) VALUES ('feedbackSecret', ?)", secret)
  const row = db.get<{ value: string }>("SELECT value FROM installation WHERE name = 'feedbackSecret'")
  return createHmac('sha256', row?.value ?? secret)
    .update(owner)
    .digest('hex')
}
