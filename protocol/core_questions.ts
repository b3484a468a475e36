/** What the host asks the core, which runs on another thread: a family of the core has a set of them. */
export interface CoreQuestion {
  readonly question: number
  readonly family: 'userScripts' | 'extensions' | 'sessions' | 'keptAnswers'
  readonly name: string
  readonly argument: unknown
}
export type CoreAnswer =
  | { readonly question: number; readonly answer: unknown }
  | { readonly question: number; readonly error: string }

// biome-ignore lint/suspicious/noExplicitAny: each question has its own type.
type Questions<Q> = { readonly [N in keyof Q]: (argument: any) => unknown }

/** Fails with the core's words, or when its thread ends. */
export type AskCore<Q extends Questions<Q>> = <N extends keyof Q & string>(
  name: N,
  argument: Parameters<Q[N]>[0],
) => Promise<ReturnType<Q[N]>>
