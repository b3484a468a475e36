import {
  FeedbackCategory,
  type FeedbackItem,
  type FeedbackMessage,
  FeedbackMessageAuthor,
  type FeedbackMessagePage,
  type FeedbackPage,
  FeedbackStatus,
} from '../../protocol/feedback.ts'
import { isValueOf } from '../../protocol/wire/wire.ts'
import { NetworkError } from '../runtime/faults.ts'

/** What somebody between us and the service may have said must not pass for its answer. */
type Answer = Readonly<Record<string, unknown>>

export function readItem(value: unknown): FeedbackItem {
  const answer = asAnswer(value)
  const { category, status, adminReply } = answer
  if (!isValueOf(FeedbackCategory, category) || !isValueOf(FeedbackStatus, status))
    return unreadable('category')
  return {
    id: numberOf(answer, 'id'),
    category,
    title: textOf(answer, 'title'),
    content: textOf(answer, 'content'),
    status,
    adminReply: typeof adminReply === 'string' ? adminReply : undefined,
    unreadCount: numberOf(answer, 'unreadCount'),
    extraAt: undefined,
    createdAt: timeOf(answer, 'createdAtMs'),
    updatedAt: timeOf(answer, 'updatedAtMs'),
  }
}

export function readList(value: unknown): FeedbackPage {
  const answer = asAnswer(value)
  return {
    items: listOf(answer, 'items').map(readItem),
    total: numberOf(answer, 'total'),
    page: numberOf(answer, 'page'),
    pageSize: numberOf(answer, 'pageSize'),
  }
}

export function readMessage(value: unknown): FeedbackMessage {
  const answer = asAnswer(value)
  const { author } = answer
  if (!isValueOf(FeedbackMessageAuthor, author)) return unreadable('author')
  return {
    id: numberOf(answer, 'id'),
    feedbackId: numberOf(answer, 'feedbackId'),
    author,
    body: textOf(answer, 'body'),
    createdAt: timeOf(answer, 'createdAtMs'),
  }
}

export function readMessages(value: unknown): FeedbackMessagePage {
  const answer = asAnswer(value)
  return { messages: listOf(answer, 'messages').map(readMessage), hasMore: answer.hasMore === true }
}

function asAnswer(value: unknown): Answer {
  return typeof value === 'object' && value !== null ? (value as Answer) : unreadable('answer')
}

function numberOf(answer: Answer, name: string): number {
  const value = answer[name]
  return Number.isSafeInteger(value) ? (value as number) : unreadable(name)
}

function timeOf(answer: Answer, name: string): Date {
  return new Date(numberOf(answer, name))
}

function textOf(answer: Answer, name: string): string {
  const value = answer[name]
  return typeof value === 'string' ? value : unreadable(name)
}

function listOf(answer: Answer, name: string): readonly unknown[] {
  const value = answer[name]
  return Array.isArray(value) ? value : unreadable(name)
}

function unreadable(name: string): never {
  throw new NetworkError(`the feedback service gave no ${name}`)
}
