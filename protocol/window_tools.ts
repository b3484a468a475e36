import { operation, optional, streamOperation, text, union, type ValueOf } from './wire/wire.ts'

/** What an assistant's tool wants of the window, since only the window has pages. Values travel as JSON. */
export const WindowToolNews = union('WindowToolNews', {
  wanted: { callId: text, name: text, input: text },
  /** Nobody waits for it any more. */
  cancelled: { callId: text },
})
export type WindowToolNews = ValueOf<typeof WindowToolNews>

export const serveWindowTools = streamOperation(1095, 'windowTools.serve', { item: WindowToolNews })
/** Either what came of it, or why nothing did. */
export const answerWindowTool = operation(1096, 'windowTools.answer', {
  takes: { callId: text, output: optional(text), error: optional(text) },
})

/** What the tools `searchWeb` and `readWebPage` answer. */
export interface FoundPage {
  readonly title: string
  readonly url: string
  readonly snippet?: string
}
export interface PageText {
  readonly title: string
  readonly url: string
  readonly text: string
}
