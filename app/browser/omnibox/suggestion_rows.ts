import { completeAddress } from '../../../protocol/address_completion.ts'
import type { OmniboxSuggestion } from '../../../protocol/omnibox.ts'
import { suggestionSubmitText } from './address_input.ts'

/** One line that can be chosen. */
export interface SuggestionRow {
  readonly id: string
  readonly submitText: string
  /** None for the typed text itself. */
  readonly suggestion?: OmniboxSuggestion
}

export const queryRowId = 'browser-omnibox-query'

export function isSearch({ kind }: OmniboxSuggestion): boolean {
  return kind === 'searchSuggestion' || kind === 'searchNavigation'
}

/** The address that the field completes by itself. It never leads where the person has not been. */
export function findTopHit(
  suggestions: readonly OmniboxSuggestion[],
  query: string,
): OmniboxSuggestion | undefined {
  return suggestions.find(
    (each) =>
      !isSearch(each) &&
      each.source !== 'wellKnownSites' &&
      completeAddress(query, each.target) !== undefined,
  )
}

export interface PanelRows {
  readonly topHit: SuggestionRow | undefined
  readonly query: SuggestionRow
  readonly others: readonly SuggestionRow[]
}

/** Below an address field: what Enter opens first, then the typed words, then everything else. */
export function panelRows({ suggestions, query }: Suggested): PanelRows {
  const typed = query.trim()
  const topHit = findTopHit(suggestions, typed)
  const isTyped = (each: OmniboxSuggestion) =>
    isSearch(each) && each.title.toLowerCase() === typed.toLowerCase()
  const others = suggestions.filter((each) => each !== topHit && !isTyped(each))
  const rowOf = rowsOf('browser-omnibox-suggestion-', query)
  return {
    topHit: topHit && rowOf(topHit),
    query: { id: queryRowId, submitText: typed },
    others: others.map(rowOf),
  }
}

export function spotlightRows({ suggestions, query }: Suggested): readonly SuggestionRow[] {
  return suggestions.map(rowsOf('browser-spotlight-suggestion-', query))
}

interface Suggested {
  readonly suggestions: readonly OmniboxSuggestion[]
  readonly query: string
}

function rowsOf(key: string, query: string) {
  return (suggestion: OmniboxSuggestion): SuggestionRow => ({
    id: key + suggestion.id,
    submitText: suggestionSubmitText(query, suggestion),
    suggestion,
  })
}
