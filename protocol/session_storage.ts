import type { AskCore } from './core_questions.ts'

/** What the pages of one site keep in one tab. */
export interface SessionPlace {
  readonly tabId: string
  readonly origin: string
}

/** `items` are names and values in turn, as JSON. */
export interface SessionQuestions {
  /** Of all sites that have something in the tab; without the items where they are long. */
  list(tabId: string): readonly { readonly origin: string; readonly items: string | null }[]
  read(place: SessionPlace): string | undefined
  /** Without items nothing is kept any more. */
  store(session: SessionPlace & { readonly items: string | undefined }): void
  /** What has been stored since then. Private tabs keep what is theirs. */
  forgetSince(timeMs: number): void
}

export type AskSessions = AskCore<SessionQuestions>

/** Tells whether something long has changed, without sending it. */
export function digestOf(text: string): string {
  let digest = 0x811c9dc5
  for (let index = 0; index < text.length; index++)
    digest = Math.imul(digest ^ text.charCodeAt(index), 0x01000193)
  return `${text.length} ${digest}`
}
