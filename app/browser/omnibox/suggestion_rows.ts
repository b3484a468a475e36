import { completeAddress } from '../../../protocol/address_completion.ts'
import type { OmniboxSuggestion } from '../../../protocol/omnibox.ts'
import { buildPageRequest, classifyAddressInput, suggestionSubmitText } from './address_input.ts'

/** One line that can be chosen. */
export interface SuggestionRow {
  readonly id: string
  readonly submitText: string
  /** None for typed words. */
  readonly suggestion?: OmniboxSuggestion | undefined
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
  return suggestions.find((each) => {
    const text =
      isSearch(each) || each.source === 'wellKnownSites' ? undefined : completeAddress(query, each.target)
    // The name of a machine nearby is searched for, unless it is chosen in the list.
    return text !== undefined && classifyAddressInput(text)
  })
}

export interface PanelRows {
  /** What the field has completed, and the typed text where that is an address. */
  readonly addresses: readonly SuggestionRow[]
  /** The typed words, then everything else. */
  readonly others: readonly SuggestionRow[]
  /** Opened by Enter while the arrow keys have chosen nothing. */
  readonly meantId: string
}

/** Below an address field. `text` is all that stands there, with what the field has added by itself. */
export function panelRows({ suggestions, query }: Suggested, text: string): PanelRows {
  const typed = query.trim()
  const rowOf = rowsOf('browser-omnibox-suggestion-', query)
  const topHit = findTopHit(suggestions, typed)
  const isAddress = classifyAddressInput(typed)
  const known = isAddress
    ? suggestions.find((each) => !isSearch(each) && completeAddress(typed, each.target) === typed)
    : undefined
  const typedRow = known
    ? rowOf(known)
    : { id: queryRowId, submitText: typed, suggestion: isAddress ? unknownPage(typed) : undefined }
  const isTypedSearch = (each: OmniboxSuggestion) =>
    isSearch(each) && each.title.toLowerCase() === typed.toLowerCase()
  const completed = topHit && topHit !== known ? [rowOf(topHit)] : []
  const others = suggestions
    .filter((each) => each !== topHit && each !== known && !isTypedSearch(each))
    .map(rowOf)
  const [meant = typedRow] = text.trim() === typed ? [] : completed
  return {
    addresses: isAddress ? [...completed, typedRow] : completed,
    others: isAddress ? others : [typedRow, ...others],
    meantId: meant.id,
  }
}

function unknownPage(typed: string): OmniboxSuggestion {
  const { url } = buildPageRequest(typed)
  const origin = { source: 'urlCompletion', kind: 'urlCompletion' } as const
  return { ...origin, id: typed, title: '', subtitle: url, target: url, priority: 0, matchRanges: [] }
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
