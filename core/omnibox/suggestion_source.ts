import type { OmniboxSuggestion } from '../../protocol/omnibox.ts'
import type { Core } from '../runtime/core.ts'

export interface SuggestionQuery {
  /** As it was typed, without spaces around it. */
  readonly text: string
  readonly words: readonly string[]
  /** Who asks sees the private tabs and no others. */
  readonly isPrivate: boolean
  /** As many as one source may give; the best come first. */
  readonly limit: number
  readonly atMs: number
}

/** What a source has found, before it takes its place among the others. */
export interface Finding extends Pick<OmniboxSuggestion, 'title' | 'target' | 'kind' | 'lastVisitedAt'> {
  /** Up to 999. */
  readonly strength: number
  /** Stands for the suggestion where its target could not. */
  readonly id?: string
  readonly metadata?: Readonly<Record<string, unknown>>
}

export type SuggestionSource = (
  query: SuggestionQuery,
  core: Core,
) => readonly Finding[] | Promise<readonly Finding[]>
