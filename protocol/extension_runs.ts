import type { AskCore } from './core_questions.ts'

/** What the host asks the core about extensions: it runs them. */
export interface ExtensionQuestions {
  /** Those that are switched on, in the order in which they were installed. */
  enabledExtensions(_: undefined): readonly RunningExtension[]
  /** Public, in base64; none for an extension that is not here. */
  extensionKey(id: string): string | undefined
  /** Remembers something for an extension, over restarts. `undefined` forgets it. */
  keepForExtension(kept: { readonly id: string; readonly name: string; readonly value: unknown }): void
}

export interface RunningExtension {
  readonly id: string
  readonly version: string
  /** Its name in the language of its maker. */
  readonly name: string
  /** Public, in base64. */
  readonly key: string
  /** Its files, where the host may change them: our copy. */
  readonly folder: string
  /** As its maker has written it. */
  readonly manifest: Readonly<Record<string, unknown>>
  /** What it may do now. */
  readonly permissions: readonly string[]
  readonly origins: readonly string[]
  readonly isAllowedInPrivate: boolean
  /** By name. */
  readonly kept: Readonly<Record<string, unknown>>
}

export type AskExtensions = AskCore<ExtensionQuestions>
