import {
  type FeedbackCategory,
  getFeedback,
  listFeedback,
  listFeedbackMessages,
  markFeedbackRead,
  sendFeedbackMessage,
  submitFeedback,
} from '../../../protocol/feedback.ts'
import { Handle } from '../../../protocol/wire/wire.ts'
import { callCore } from '../../core_bridge/runtime/core_link.ts'
import { nativeCoreService } from '../../core_bridge/runtime/native_core_service.ts'
import { runRepositoryAction } from '../../core_bridge/runtime/repository_support.ts'
import { requireNonBlank } from '../../platform/misuse.ts'

export type {
  FeedbackCategory,
  FeedbackItem,
  FeedbackMessage,
  FeedbackStatus,
} from '../../../protocol/feedback.ts'

export interface WrittenFeedback {
  readonly category: FeedbackCategory
  readonly title: string
  readonly content: string
  readonly version: string | undefined
}

const listedAtMost = 50
const versionCharacters = 32

/** The service keeps nothing between two calls. */
const session = Handle.standing('FeedbackSession')

/** The person's feedback, and what the staff have answered. */
export const feedbackRepository = {
  list: () =>
    run('feedback.list', listFeedback, async () => {
      const { items } = await callCore(listFeedback, { session, page: 1, pageSize: listedAtMost })
      return items
    }),

  submit: ({ category, title, content, version = '' }: WrittenFeedback) =>
    run('feedback.submit', submitFeedback, async () =>
      callCore(submitFeedback, {
        session,
        category,
        title: requireNonBlank(title, 'title'),
        content: requireNonBlank(content, 'content'),
        platform: 'android',
        // Whole characters: half of one is none.
        version: [...version.trim()].slice(0, versionCharacters).join('') || undefined,
      }),
    ),

  get: (feedbackId: number) =>
    run('feedback.get', getFeedback, () => callCore(getFeedback, { session, feedbackId })),

  markRead: (feedbackId: number) =>
    run('feedback.markRead', markFeedbackRead, () => callCore(markFeedbackRead, { session, feedbackId })),

  /** Those before the oldest one known, or the newest. */
  listMessages: (feedbackId: number, before?: number) =>
    run('feedback.listMessages', listFeedbackMessages, () =>
      callCore(listFeedbackMessages, { session, feedbackId, after: undefined, before }),
    ),

  sendMessage: (feedbackId: number, body: string) =>
    run('feedback.sendMessage', sendFeedbackMessage, async () =>
      callCore(sendFeedbackMessage, { session, feedbackId, body: requireNonBlank(body, 'body') }),
    ),
}

function run<T>(label: string, { name }: { readonly name: string }, body: () => Promise<T>) {
  return runRepositoryAction(label, () => nativeCoreService.runOperation(name, body))
}
