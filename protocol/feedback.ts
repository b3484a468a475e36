import { AuthError } from './errors.ts'
import {
  bool,
  dateTime,
  enumeration,
  handle,
  int32,
  int64,
  list,
  newHandle,
  operation,
  optional,
  record,
  text,
  type ValueOf,
} from './wire/wire.ts'

export const FeedbackCategory = enumeration('FeedbackCategory', ['bug', 'suggestion', 'question', 'other'])
export type FeedbackCategory = ValueOf<typeof FeedbackCategory>
export const FeedbackStatus = enumeration('FeedbackStatus', ['pending', 'inProgress', 'resolved', 'closed'])
export type FeedbackStatus = ValueOf<typeof FeedbackStatus>
export const FeedbackMessageAuthor = enumeration('FeedbackMessageAuthor', ['user', 'admin'])

/** The kind of window that asks. The core itself tells the service which system it is. */
const FeedbackPlatformInput = enumeration('FeedbackPlatformInput', ['android'])

export const FeedbackItem = record('FeedbackItem', {
  id: int64,
  category: FeedbackCategory,
  title: text,
  content: text,
  status: FeedbackStatus,
  /** An answer on the item itself, from before there were conversations. */
  adminReply: optional(text),
  /** Answers that the person has not read. */
  unreadCount: int64,
  extraAt: optional(dateTime),
  createdAt: dateTime,
  updatedAt: dateTime,
})
export type FeedbackItem = ValueOf<typeof FeedbackItem>

export const FeedbackPage = record('FeedbackPage', {
  items: list(FeedbackItem),
  total: int64,
  page: int32,
  pageSize: int32,
})
export type FeedbackPage = ValueOf<typeof FeedbackPage>

export const FeedbackMessage = record('FeedbackMessage', {
  id: int64,
  feedbackId: int64,
  author: FeedbackMessageAuthor,
  body: text,
  createdAt: dateTime,
})
export type FeedbackMessage = ValueOf<typeof FeedbackMessage>

/** The oldest first. */
export const FeedbackMessagePage = record('FeedbackMessagePage', {
  messages: list(FeedbackMessage),
  hasMore: bool,
})
export type FeedbackMessagePage = ValueOf<typeof FeedbackMessagePage>

const session = handle('FeedbackSession')
const feedbackId = int64
const fails = AuthError

export const createFeedbackSession = operation(314, 'createFeedbackSession', {
  gives: newHandle('FeedbackSession'),
})
export const listFeedback = operation(311, 'listFeedback', {
  takes: { session, page: int32, pageSize: int32 },
  gives: FeedbackPage,
  fails,
})
export const submitFeedback = operation(316, 'submitFeedback', {
  takes: {
    session,
    category: FeedbackCategory,
    title: text,
    content: text,
    platform: optional(FeedbackPlatformInput),
    version: optional(text),
  },
  gives: FeedbackItem,
  fails,
})
export const getFeedback = operation(310, 'getFeedback', {
  takes: { session, feedbackId },
  gives: FeedbackItem,
  fails,
})
export const markFeedbackRead = operation(313, 'markFeedbackRead', {
  takes: { session, feedbackId },
  gives: FeedbackItem,
  fails,
})
export const listFeedbackMessages = operation(312, 'listFeedbackMessages', {
  /** `before` is the oldest message that is known already. */
  takes: { session, feedbackId, after: optional(int64), before: optional(int64) },
  gives: FeedbackMessagePage,
  fails,
})
export const sendFeedbackMessage = operation(315, 'sendFeedbackMessage', {
  takes: { session, feedbackId, body: text },
  gives: FeedbackMessage,
  fails,
})
